import { readFile } from "node:fs/promises";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";

const project = new URL("../../", import.meta.url);
let engine: Promise<MapEngine> | undefined;

/** The same map as the app's own, read when somebody first asks about a place. */
export function openTown(): Promise<MapEngine> {
  engine ??= readTown().catch((error: unknown) => {
    engine = undefined;
    throw error;
  });
  return engine;
}

async function readTown() {
  const file = new URL(process.env["VITE_MAP_FILE"] ?? "assets/map/town.json", project);
  return new MapEngine(JSON.parse(await readFile(file, "utf8")) as MapFile);
}
