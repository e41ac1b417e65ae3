import type { Assets } from "../phone/assets.ts";
import { mapWorker } from "./engine/map-worker.ts";

/**
 * The map of the town that the app knows, as an asset's key. VITE_MAP_FILE names another one when the app is built; seen from
 * the project's folder it is the file's path, too.
 */
const ownMap = import.meta.env["VITE_MAP_FILE"] as string | undefined;

/** The town's map, which loads when somebody first asks it something. */
export function openTownMap(assets: Assets) {
  const address = assets.url(ownMap ?? "assets/map/town.json");
  return { address, calls: mapWorker(address).call, isInvented: !ownMap };
}
export type TownMap = ReturnType<typeof openTownMap>;
