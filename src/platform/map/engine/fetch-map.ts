import type { MapFile } from "./map-file.ts";

export async function fetchMap(address: string): Promise<MapFile> {
  const response = await fetch(address);
  // Some servers answer a missing file with a page.
  const isMap = response.ok && !response.headers.get("Content-Type")?.startsWith("text/html");
  if (!isMap) throw new Error(`The map can't be loaded: ${address} (${response.status})`);
  return (await response.json()) as MapFile;
}
