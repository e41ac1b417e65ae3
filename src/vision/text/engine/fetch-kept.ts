const store = "text-engine";

/** A file that is fetched once and then kept by the browser, so that reading works without a network. */
export async function fetchKept(address: string): Promise<ArrayBuffer> {
  // A page that isn't secure has no such store.
  const kept = await globalThis.caches?.open(store).catch(() => undefined);
  const known = await kept?.match(address);
  if (known) return known.arrayBuffer();
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address} answered ${answer.status}`);
  await kept?.put(address, answer.clone()).catch(() => {}); // no room left: the file comes over the wire again next time
  return answer.arrayBuffer();
}
