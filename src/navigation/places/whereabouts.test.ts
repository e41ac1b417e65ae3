import { expect, test } from "vitest";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import { Whereabouts } from "./whereabouts.ts";

const fix = (lat: number, secondsAgo = 0, speed = 0) =>
  ({ lat, lng: 120, speed, timestamp: Date.now() - secondsAgo * 1000, mode: "gps", gpsValid: true }) as LocationData;

test("whoever has gone on isn't looked for where the page was opened, nor where the phone was asked last", async () => {
  let answer: LocationData | undefined = fix(31.2);
  const provider: { here?: LocationData } = {};
  const whereabouts = new Whereabouts(provider, { getOnceLocation: async () => answer });
  const latitude = async (given?: LocationData) => (await whereabouts.find(given))?.lat;
  expect(await latitude(fix(31, 30))).toBe(31.2);
  expect(whereabouts.known()?.lat).toBe(31.2);
  provider.here = fix(31.3);
  expect(await latitude()).toBe(31.3);

  answer = undefined;
  const lost = new Whereabouts({}, { getOnceLocation: async () => answer });
  // On a bus one is soon elsewhere.
  const given = [fix(31, 8, 9), fix(31, 8, 1.4), fix(31, 15, 1.4), fix(31, 15), fix(31, 30)];
  expect(given.map((location) => lost.known(location) !== undefined)).toEqual([false, true, false, true, false]);
  expect(await lost.find(given[0])).toBeUndefined();
});
