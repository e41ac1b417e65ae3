import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { haversine, Projection } from "../engine/geometry.ts";
import type { Fix } from "../sdk/position-source.ts";
import { WalkingPhone } from "./walking-phone.ts";

const start = { latitude: 31.2, longitude: 120.12 };
const at = (x: number, y: number) => new Projection(start).toLatLng([x, y]);
const metresFrom = (x: number, y: number, phone: WalkingPhone) => haversine(phone.position, at(x, y));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("walks at five kilometres an hour, strays, rests, turns back and arrives", () => {
  const phone = new WalkingPhone(start);
  phone.walk([at(0, 200)]);
  vi.advanceTimersByTime(72_000);
  expect(metresFrom(0, 100, phone)).toBeLessThan(0.5);
  expect(phone.heading).toBeCloseTo(0);

  phone.stray(30);
  vi.advanceTimersByTime(36_000);
  expect(phone.position.longitude).toBeCloseTo(at(30, 0).longitude, 5);

  phone.stop();
  const rested = phone.position;
  vi.advanceTimersByTime(60_000);
  expect(phone.position).toEqual(rested);
  phone.goAhead();
  phone.stray(0);
  phone.turnBack();
  vi.advanceTimersByTime(200_000);
  expect(phone.isWalking).toBe(false);
  expect(metresFrom(0, 0, phone)).toBeLessThan(0.5);
  phone.turnBack();
  vi.advanceTimersByTime(200_000);
  expect(metresFrom(0, 200, phone)).toBeLessThan(0.5);
});

test("tells a position a second at once, none without satellites, and drifts slowly", () => {
  const phone = new WalkingPhone(start);
  const fixes: Fix[] = [];
  phone.drift = 12;
  const end = phone.positions.watch((fix) => fixes.push(fix));
  vi.advanceTimersByTime(120_000);
  expect(fixes.length).toBeGreaterThanOrEqual(120);
  const steps = fixes.slice(1).map((fix, i) => haversine(fixes[i]!, fix));
  expect(Math.max(...steps)).toBeLessThan(2.5);
  expect(Math.max(...fixes.map((fix) => haversine(start, fix)))).toBeGreaterThan(8);

  phone.hasSatellites = false;
  fixes.length = 0;
  vi.advanceTimersByTime(10_000);
  phone.hasSatellites = true;
  phone.moveTo(at(500, 0));
  expect(fixes).toHaveLength(1);
  end();
  vi.advanceTimersByTime(10_000);
  expect(fixes).toHaveLength(1);
  expect(vi.getTimerCount()).toBe(0);
});

test("a pocket feels two steps a second while the phone is carried, and none at rest", () => {
  const phone = new WalkingPhone(start);
  const peaks = () => {
    let rising = false;
    let count = 0;
    let last = 0;
    for (let i = 0; i < 500; i++) {
      vi.advanceTimersByTime(20);
      const { x, y, z } = phone.acceleration;
      const now = Math.hypot(x, y, z);
      if (rising && now < last && last > 11) count++;
      rising = now > last;
      last = now;
    }
    return count;
  };
  expect(peaks()).toBe(0);
  phone.walk([at(0, 500)]);
  expect(peaks()).toBeGreaterThanOrEqual(19);
});

test.each([
  { what: "bus", isUnderground: false, lights: [400, 1200] },
  { what: "metro", isUnderground: true, lights: [] },
])(
  "rides a $what from stop to stop, and knows where it is only above the ground",
  async ({ isUnderground, lights }) => {
    const stops = [0, 800, 1600].map((metres, i) => ({ name: `${i}`, metres, ...at(metres, 8) }));
    const course = { name: "9路", isUnderground, path: [at(0, 0), at(1600, 0)], stops, lights };
    const phone = new WalkingPhone(at(10, 10), { routes: async () => [], course: async () => course });
    const fixes: Fix[] = [];
    const end = phone.positions.watch((fix) => fixes.push(fix));
    expect(phone.board()).toBe(false);
    expect(await phone.waitFor("9路", 30)).toBe("0");
    fixes.length = 0;
    vi.advanceTimersByTime(29_000);
    expect(phone.board()).toBe(false);
    vi.advanceTimersByTime(2_000);
    expect(phone.board()).toBe(true);
    fixes.length = 0;
    vi.advanceTimersByTime(40_000);
    expect(phone.alight()).toBe(false);
    expect(phone.isWalking).toBe(false);
    const stood = new Set<string>();
    while (phone.vehicle!.openAt?.name !== "1") {
      vi.advanceTimersByTime(1000);
      if (phone.vehicle!.speed === 0) stood.add(phone.position.longitude.toFixed(6));
    }
    expect(stood.size).toBe(isUnderground ? 1 : 2);
    expect(fixes.length > 0).toBe(!isUnderground);
    expect(phone.alight()).toBe(true);
    expect(metresFrom(800, 8, phone)).toBeLessThan(1);
    vi.advanceTimersByTime(60_000);
    expect(metresFrom(800, 8, phone)).toBeLessThan(1);
    end();
  },
);
