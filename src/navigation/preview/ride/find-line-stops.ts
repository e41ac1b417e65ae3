import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { withTimeLimit } from "../../../platform/waiting/time-limit.ts";
import type { AmapNativeService } from "../../../positioning/amap-native-service.ts";
import { isSdkMap } from "../../../positioning/map-sdk/map-fields.ts";
import type { StopInfo, TransitLineOption } from "../../guidance/journey/transit-info.ts";
import { isOnMap } from "../map/way-drawing.ts";

export type LineSearch = Pick<AmapNativeService, "getCachedLocation" | "searchBusLine">;

const searchLimit = 5000;

/** Between boarding and alighting there are stops that the route leaves out. */
export const lacksStops = ({ viaCount, stops }: TransitLineOption) => viaCount > 0 && stops.length < viaCount + 2;

/** All stops of a ride on a line, as the map knows them; nothing when it knows no such ride. Never fails. */
export async function findLineStops(map: LineSearch, line: TransitLineOption) {
  try {
    return await withTimeLimit(search(map, line), searchLimit, "The line");
  } catch (error) {
    print(() => `加载站点失败: ${printed(error)}`);
    return undefined;
  }
}

async function search(map: LineSearch, line: TransitLineOption) {
  const city = (await map.getCachedLocation())?.city ?? "";
  const stations = (await map.searchBusLine(line.name, city))?.["stations"];
  return Array.isArray(stations) ? stopsBetween(stations.map(readStop), line) : undefined;
}

function readStop(station: unknown): StopInfo {
  const { id, name, latitude, longitude } = isSdkMap(station) ? station : {};
  const text = (value: unknown) => (value === undefined || value === null ? "" : printed(value));
  const degrees = (value: unknown) => (typeof value === "number" ? value : 0);
  return {
    id: text(id),
    name: text(name),
    location: { latitude: degrees(latitude), longitude: degrees(longitude) },
  };
}

/**
 * The part of a line that one rides, from boarding to alighting, whichever way round the map tells the line. Only a part
 * with as many stops as the route counts: one too many, and who counts them gets off one too late.
 */
export function stopsBetween(stations: readonly StopInfo[], line: TransitLineOption): readonly StopInfo[] | undefined {
  const { viaCount, stops, departureName, arrivalName } = line;
  const [boarding, alighting] = [departureName || stops[0]?.name, arrivalName || stops.at(-1)?.name];
  const ways = [stations, stations.toReversed()].map(onceMoreAround);
  const isExact = (station: StopInfo, name: string) => station.name === name;
  const isSimilar = (station: StopInfo, name: string) => station.name.includes(name);
  if (!boarding || !alighting) return undefined;
  for (const isNamed of [isExact, isSimilar]) {
    for (const way of ways) {
      const start = way.findIndex((station, i) => {
        const end = way[i + viaCount + 1];
        return end && isNamed(station, boarding) && isNamed(end, alighting);
      });
      if (start < 0) continue;
      const part = way.slice(start, start + viaCount + 2);
      // The poles of the other direction stand across the road: those at the ends are known.
      return [knownStop(stops[0], part[0]!), ...part.slice(1, -1), knownStop(stops.at(-1), part.at(-1)!)];
    }
  }
  return undefined;
}

const knownStop = (own: StopInfo | undefined, found: StopInfo) => (own && isOnMap(own.location) ? own : found);

/** A ring has no end: one may ride past the place where its list begins. */
function onceMoreAround(stations: readonly StopInfo[]) {
  const isRing = stations.length > 2 && stations[0]!.name === stations.at(-1)!.name;
  return isRing ? [...stations, ...stations.slice(1)] : stations;
}
