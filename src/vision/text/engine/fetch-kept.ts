const store = "text-engine";

/**
 * Files that come over the wire once: the browser keeps them, so that reading works without a network from then on. Files of an
 * earlier version are given up.
 */
export async function fetchKept(addresses: readonly string[]): Promise<ArrayBuffer[]> {
  // In development their names say nothing about their version. A page that isn't secure has no such store.
  const kept = import.meta.env.PROD ? await globalThis.caches?.open(store).catch(() => undefined) : undefined;
  const files = await Promise.all(addresses.map((address) => fetchFile(address, kept)));
  const wanted = new Set(addresses.map((address) => new URL(address, location.href).href));
  for (const { url } of (await kept?.keys()) ?? []) if (!wanted.has(url)) await kept!.delete(url);
  return files;
}

/** After files that turned out to be broken. */
export async function forgetKept() {
  await globalThis.caches?.delete(store).catch(() => {});
}

async function fetchFile(address: string, kept: Cache | undefined) {
  const known = await kept?.match(address);
  if (known) return known.arrayBuffer();
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address} answered ${answer.status}`);
  await kept?.put(address, answer.clone()).catch(() => {}); // no room left: it comes over the wire again next time
  return answer.arrayBuffer();
}
