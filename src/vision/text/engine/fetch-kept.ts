const store = "text-engine";

/** In development their names say nothing about their version. A page that isn't secure has no such store. */
const openStore = async () =>
  import.meta.env.PROD ? globalThis.caches?.open(store).catch(() => undefined) : undefined;

/** What came over the wire and isn't kept yet. */
const news = new Map<string, ArrayBuffer>();

/** A file that comes over the wire once: the browser keeps it, so that reading works without a network from then on. */
export async function fetchKept(address: string): Promise<ArrayBuffer> {
  const known = await (await openStore())?.match(address);
  if (known) return known.arrayBuffer();
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`${address} answered ${answer.status}`);
  const file = await answer.arrayBuffer();
  news.set(address, file);
  return file;
}

/** Takes a second, which nobody who waits for the files needs to wait for. */
export async function keepFetched() {
  const kept = await openStore();
  const files = [...news];
  news.clear();
  // Without room left it comes over the wire again next time.
  for (const [address, file] of files) await kept?.put(address, new Response(file)).catch(() => {});
}

/** Gives up files of an earlier version. */
export async function keepOnly(addresses: readonly string[]) {
  const kept = await openStore();
  const wanted = new Set(addresses.map((address) => new URL(address, location.href).href));
  for (const { url } of (await kept?.keys()) ?? []) if (!wanted.has(url)) await kept!.delete(url);
}

/** After files that turned out to be broken. */
export async function forgetKept() {
  news.clear();
  await globalThis.caches?.delete(store).catch(() => {});
}
