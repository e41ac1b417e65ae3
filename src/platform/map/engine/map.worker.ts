import { serveFunctions } from "../../workers/serve-functions.ts";
import type { LatLng } from "./geometry.ts";
import { MapEngine, type RouteWish } from "./map-engine.ts";
import { fetchMap } from "./fetch-map.ts";

/** So long after a failure the map isn't asked for again: positions want an address every second. */
const pause = 10_000;
let engine: Promise<MapEngine> | undefined;

/** The worker bears the map file's address as its name, so that one that is started again finds it, too. */
async function load(): Promise<MapEngine> {
  return new MapEngine(await fetchMap(self.name));
}

function ready(): Promise<MapEngine> {
  if (engine) return engine;
  engine = load();
  engine.catch(() => setTimeout(() => (engine = undefined), pause));
  return engine;
}

const functions = {
  /** Loads the map, which the first other call would do as well, and tells where its middle is. */
  load: async () => (await ready()).file.origin,
  search: async (text: string, from?: LatLng) => (await ready()).search(text, from),
  around: async (at: LatLng, radius: number, types?: readonly string[], text?: string) =>
    (await ready()).around(at, radius, types, text),
  placeWithId: async (id: string) => (await ready()).placeWithId(id),
  placeNamed: async (text: string, from?: LatLng) => (await ready()).placeNamed(text, from),
  addressOf: async (at: LatLng) => (await ready()).addressOf(at),
  routes: async (from: LatLng, to: LatLng, wish?: RouteWish) => (await ready()).routes(from, to, wish),
  line: async (name: string) => (await ready()).transit.direction(name),
  stations: async (name: string, near?: LatLng) => (await ready()).transit.stations(name, near),
  course: async (line: string, near?: LatLng) => (await ready()).transit.course(line, near),
};
export type MapFunctions = typeof functions;

serveFunctions(functions);
