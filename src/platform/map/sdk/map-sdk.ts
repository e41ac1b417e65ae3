import type { MethodChannels, NativeMethods } from "../../channels.ts";
import { withTimeLimit } from "../../waiting/time-limit.ts";
import type { LatLng } from "../engine/geometry.ts";
import type { MapCalls } from "../engine/map-worker.ts";
import { MapFaults } from "./map-faults.ts";
import { paced } from "./paced.ts";
import type { Fix, HeadingSource, PositionSource } from "./position-source.ts";

type Search = { keyword: string; location?: LatLng };
type Ends = { originLat: number; originLng: number; destLat: number; destLng: number; destPoiId?: string };

/** So long a position waits for its address. */
const addressLimit = 150;
const pageSize = 20;
const tips = 10;

/** Answers the channels of the map SDK from our own map and the phone's sensors. */
export class MapSdk {
  /** What the next calls answer badly. */
  readonly faults = new MapFaults();
  /** How long it takes to start, in milliseconds. */
  startDelay = 0;
  private send: ((event: unknown) => void) | undefined;
  private fail: ((error: unknown) => void) | undefined;
  private last: (Fix & { timestamp: number }) | undefined;
  private heading: Record<string, unknown> | undefined;
  private stopLocation: (() => void) | undefined;
  private stopCompass: (() => void) | undefined;

  constructor(
    private readonly map: MapCalls,
    private readonly positions: PositionSource,
    private readonly headings: HeadingSource,
  ) {}

  provide(channels: MethodChannels) {
    channels.provideEvents("amap_native_events", (send, fail) => {
      this.send = send;
      this.fail = fail;
      return () => {
        this.send = undefined;
        this.fail = undefined;
      };
    });
    const methods = Object.entries(this.methods).map(([name, method]) => {
      return [name, (args: never) => this.faults.answer(name, () => method(args))];
    });
    channels.provide("amap_native", Object.fromEntries(methods) as NativeMethods);
  }

  private readonly methods: NativeMethods = {
    initialize: () => new Promise((resolve) => setTimeout(() => resolve(true), this.startDelay)),
    // Our maps are pictures: a screen reader finds nothing in them, and nothing has to be hidden.
    setMapAccessibility: () => null,

    searchPOI: async ({ keyword, location, page }: Search & { page: number }) => {
      const found = await this.map.search(keyword, location);
      return { pois: found.slice((page - 1) * pageSize, page * pageSize), count: found.length };
    },
    searchInputTips: async ({ keyword, location }: Search) => (await this.map.search(keyword, location)).slice(0, tips),
    searchPoiWithSubPois: async ({ keyword, location }: Search) => {
      const place = await this.map.placeNamed(keyword, location);
      return place ? { subPois: [], ...place } : null;
    },
    searchPoiById: async ({ poiId }: { poiId: string }) => (await this.map.placeWithId(poiId)) ?? null,
    searchNearby: async ({ keyword, radius, types, ...at }: LatLng & Search & { radius: number; types?: string }) => {
      return { pois: await this.map.around(at, radius, types ? types.split("|") : [], keyword) };
    },
    searchBusLine: async ({ lineName }: { lineName: string }) => (await this.map.line(lineName)) ?? null,
    searchBusStation: async ({ stationName, location }: { stationName: string; location?: LatLng }) => {
      const stations = await this.map.stations(stationName, location);
      return stations.length > 0 ? { stations } : null;
    },

    getOnceLocation: async () => {
      const fix = await this.positions.current();
      return fix ? this.location(this.keep(fix)) : null;
    },
    getCachedLocation: () => (this.last ? this.location(this.last) : null),
    getSystemCachedLocation: ({ maxAgeSeconds }: { maxAgeSeconds: number }) => {
      if (!this.last || Date.now() - this.last.timestamp > maxAgeSeconds * 1000) return null;
      return this.location(this.last);
    },
    reGeocodeWithCachedLocation: () => (this.last ? this.location(this.last) : null),
    reGeocodeWithCoordinate: async ({ latitude, longitude }: LatLng) => {
      const address = await this.map.addressOf({ latitude, longitude });
      return address ? { latitude, longitude, timestamp: Date.now(), ...address } : null;
    },
    startLocation: () => {
      this.stopLocation ??= this.watchPositions();
      return true;
    },
    stopLocation: () => {
      this.stopLocation?.();
      this.stopLocation = undefined;
      return true;
    },

    startCompassUpdates: () => {
      this.stopCompass ??= this.watchHeadings();
      return true;
    },
    stopCompassUpdates: () => {
      this.stopCompass?.();
      this.stopCompass = undefined;
      this.heading = undefined;
      return true;
    },
    getCompassHeading: () => this.heading ?? null,

    calculateWalkingRoute: async (ends: Ends) => {
      const routes = await this.routes(ends, 3);
      return routes.length > 0 ? { routes } : null;
    },
    calculateSimpleWalkingRoute: async (ends: Ends) => {
      const routes = await this.routes(ends, 1);
      return routes.length > 0 ? { routes: routes.map(({ distance, duration }) => ({ distance, duration })) } : null;
    },
  };

  private routes({ originLat, originLng, destLat, destLng, destPoiId }: Ends, most: number) {
    const from = { latitude: originLat, longitude: originLng };
    const to = { latitude: destLat, longitude: destLng };
    // As long as the way that is led then.
    return this.map.routes(from, to, { most, fromHere: true, ...(destPoiId && { placeId: destPoiId }) });
  }

  private keep(fix: Fix) {
    return (this.last = { timestamp: Date.now(), ...fix });
  }

  private watchPositions() {
    let isWatched = true;
    const { hear, end } = paced(1000, async (fix: Fix) => {
      const location = await this.location(this.keep(fix), addressLimit);
      if (isWatched) this.send?.({ type: "location", ...location });
    });
    const stop = this.positions.watch(hear, (error) => this.fail?.(error));
    return () => {
      isWatched = false;
      end();
      stop();
    };
  }

  private watchHeadings() {
    const { hear, end } = paced(100, (degrees: number) => {
      this.heading = {
        magneticHeading: degrees,
        trueHeading: degrees,
        headingAccuracy: 5,
        accuracyLevel: "high",
        timestamp: Date.now(),
      };
      this.send?.({ type: "heading", ...this.heading });
    });
    const stop = this.headings(hear);
    return () => {
      end();
      stop();
    };
  }

  /** A fix with its address, as far as the map knows it in time. */
  private async location(fix: Fix, limit = 3000) {
    const { latitude, longitude } = fix;
    const address = this.map.addressOf({ latitude, longitude });
    const known = await withTimeLimit(address, limit, "The address").catch(() => undefined);
    return { accuracy: 10, ...fix, ...known };
  }
}
