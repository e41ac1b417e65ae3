import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { LocationProvider } from "../../positioning/location-provider.ts";
import { isOfNow } from "../../positioning/counts-as-here.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";
import { AddressHere } from "./address-here.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Case = { age?: number; speed?: number; next?: number; status?: string };

test.each<[string, Case, string | undefined, number]>([
  ["a position of now", { age: 1000 }, "first", 0],
  ["somebody who stands where no new position comes", { age: 15_000 }, "first", 2000],
  ["somebody who has got on a bus since", { age: 30_000 }, undefined, 10_000],
  ["somebody who has gone on since", { age: 12_000, speed: 1.2 }, undefined, 10_000],
  ["somebody who comes back after an hour", { age: 3_600_000, next: 1500 }, "next", 1500],
  ["a phone that has just been switched on", { next: 4000 }, "next", 4000],
  ["a position that is not allowed", { age: 1000, status: "denied" }, undefined, 0],
])("%s", async (_, { age, speed = 0, next, status = "granted" }, address, wait) => {
  const begin = Date.now();
  const provider = {
    lastLocation: age === undefined ? undefined : { address: "first", timestamp: begin - age, speed, gpsValid: true },
    get here() {
      const { lastLocation: last } = provider;
      return last && isOfNow(last as LocationData) ? last : undefined;
    },
    onLocation: (hear: (location: object) => void) => {
      const timer = setTimeout(() => {
        provider.lastLocation = { address: "next", timestamp: Date.now(), speed, gpsValid: true };
        hear(provider.lastLocation);
      }, next ?? 1e6);
      return () => clearTimeout(timer);
    },
    refreshAddress: async () => provider.lastLocation,
  };
  const here = new AddressHere(provider as unknown as LocationProvider, { status: async () => status as never });
  const answer = here.getOnceLocation().then((location) => ({ address: location?.address, wait: Date.now() - begin }));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await answer).toEqual({ address, wait });
  expect(vi.getTimerCount()).toBe(0);
});
