import { expect, test } from "vitest";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import { Whereabouts } from "./whereabouts.ts";

const fix = (lat: number, minutesAgo: number) =>
  ({ lat, lng: 120, timestamp: Date.now() - minutesAgo * 60_000, mode: "gps" }) as LocationData;

test("whoever has come by train isn't looked for at the station where they got on", async () => {
  let answer: LocationData | undefined = fix(31.2, 0);
  const provider = { lastLocation: fix(31, 20), isInSimulationMode: false };
  const whereabouts = new Whereabouts(provider, { getOnceLocation: async () => answer });
  const latitude = async () => (await whereabouts.point())?.latitude;
  expect(await latitude()).toBe(31.2);
  expect(whereabouts.known()?.lat).toBe(31.2);
  provider.lastLocation = fix(31.3, 0);
  expect(await latitude()).toBe(31.3);

  answer = undefined;
  const lost = new Whereabouts({ lastLocation: fix(31, 20) }, { getOnceLocation: async () => answer });
  expect(await lost.find(fix(31, 30))).toBeUndefined();
  // Who has stood still since, while the phone looked for itself, is at home.
  const standing = { ...fix(31, 20), speed: 0 };
  const since = { lastLocation: standing, runningSince: standing.timestamp - 1000 };
  expect(await new Whereabouts(since, { getOnceLocation: async () => answer }).find()).toBe(standing);
  // Who tries the app at a desk stays where they have put themselves.
  const simulated = new Whereabouts(
    { lastLocation: fix(31, 20), isInSimulationMode: true },
    { getOnceLocation: async () => answer },
  );
  expect((await simulated.find())?.lat).toBe(31);
});
