import { readFile } from "node:fs/promises";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import { openedOnce } from "../../src/platform/stores/opened-once.ts";

const project = new URL("../../", import.meta.url);

/** The same map as the app's own, read when somebody first asks about a place. */
export const openTown = openedOnce(async () => {
  const file = new URL(process.env["VITE_MAP_FILE"] ?? "assets/map/town.json", project);
  return new MapEngine(JSON.parse(await readFile(file, "utf8")) as MapFile);
});
