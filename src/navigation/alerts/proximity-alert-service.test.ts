import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Metres } from "../guidance/way/test-way.ts";
import { createWalkWithAlerts, target } from "./test-alerts.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pharmacy = target("仁和药店", [0, 500]);
const later = (milliseconds = 5000) => vi.advanceTimersByTimeAsync(milliseconds);
type Walk = ReturnType<typeof createWalkWithAlerts>;
async function walkNorth(walk: Walk, from: number, to: number) {
  for (let north = from; north <= to; north += 10) {
    walk.at([0, north]);
    await later(8000);
  }
  return walk.heard();
}

test("who walks to the place hears of it three times, and then it is forgotten", async () => {
  const walk = createWalkWithAlerts();
  const published: (string | undefined)[] = [];
  walk.alerts.proximityAlertStream((alert) => published.push(alert?.currentStage));
  await walk.alerts.setProximityAlert(pharmacy);
  expect(walk.phone.isLocating).toBe(true);
  expect(await walkNorth(walk, 0, 190)).toEqual([]);
  expect(await walkNorth(walk, 200, 390)).toEqual(["还有300米到达仁和药店"]);
  expect(await walkNorth(walk, 400, 470)).toEqual(["还有100米到达仁和药店"]);
  expect(await walkNorth(walk, 480, 500)).toEqual(["您已到达仁和药店"]);
  expect(walk.vibrations).toEqual([1, 1, 3]);
  expect(published).toEqual(["none", "preview", "approaching", undefined]);
  expect([walk.stored.size, walk.phone.isLocating, walk.alerts.lastDistance]).toEqual([0, false, undefined]);
});

test("a place away from all streets is reached where the way ends that leads there", async () => {
  const cases: readonly (readonly [end: Metres, arrival: number | undefined])[] = [
    [[60, 500], 480],
    [[0, 500], undefined], // it leads to the place itself: whoever passes 30 m away hasn't arrived
    [[180, 500], 480], // the gate of a park
    [[295, 590], undefined], // that way leads somewhere else
  ];
  for (const [end, arrival] of cases) {
    const walk = createWalkWithAlerts();
    await walk.alerts.setProximityAlert(pharmacy);
    let arrivedAt: number | undefined;
    for (let north = 150; north <= 600; north += 10) {
      // The map has no answer yet when it is first asked.
      if (north > 250) walk.wayEnd.at = end;
      walk.at([end[0] || 30, north]);
      await later(8000);
      if (walk.heard().includes("您已到达仁和药店")) arrivedAt = north;
    }
    expect(arrivedAt, String(end)).toBe(arrival);
  }
});

test("only a fresh and good position counts", async () => {
  const walk = createWalkWithAlerts();
  walk.at([0, 500], { age: 11_000 });
  await walk.alerts.setProximityAlert(pharmacy);
  walk.at([0, 500], { accuracy: 51 });
  walk.at([0, 410], { accuracy: 101 });
  walk.at([0, 210], { accuracy: 301 });
  expect(walk.heard()).toEqual([]);
  walk.at([0, 500], { accuracy: 50 });
  expect(walk.heard()).toEqual(["您已到达仁和药店"]);
});

test("whoever sets it from nearby first hears that it is set", async () => {
  const walk = createWalkWithAlerts();
  walk.at([0, 390]);
  await walk.alerts.setProximityAlert(pharmacy, 4000);
  walk.at([0, 391]);
  await later(3900);
  expect(walk.heard()).toEqual([]);
  await later(200);
  expect(walk.heard()).toEqual(["还有110米到达仁和药店"]);
});

test("a restart goes on from what was told, also in the middle of it", async () => {
  const walk = createWalkWithAlerts();
  await walk.alerts.setProximityAlert(pharmacy);
  walk.at([0, 410]);
  await later(0);
  const next = createWalkWithAlerts(walk.stored);
  await later(0);
  next.at([0, 420]);
  expect(next.heard()).toEqual([]);
  next.at([0, 490]);
  expect(next.heard()).toEqual(["您已到达仁和药店"]);
});

test("a place that is given up or replaced while it waits to be told isn't told any more", async () => {
  const walk = createWalkWithAlerts();
  await walk.alerts.setProximityAlert(pharmacy);
  walk.isBusySpeaking(true);
  walk.at([0, 490]);
  const bakery = target("面包店", [0, 300]);
  await walk.alerts.setProximityAlert(bakery);
  walk.isBusySpeaking(false);
  await later();
  expect(walk.heard()).toEqual(["还有200米到达面包店"]);
  expect(walk.alerts.currentAlert).toMatchObject({ name: "面包店", currentStage: "preview" });
});

test("it waits for its own user, in front or not at all, and ends when somebody else comes", async () => {
  const walk = createWalkWithAlerts();
  await walk.alerts.setProximityAlert(pharmacy);
  walk.app.set(false);
  expect(walk.phone.isLocating).toBe(false);
  walk.app.set(true);
  walk.signIn(undefined);
  expect(walk.phone.isLocating).toBe(false);
  walk.at([0, 500]);
  walk.signIn("ming");
  expect([walk.phone.isLocating, walk.alerts.currentAlert?.name]).toEqual([true, "仁和药店"]);
  walk.signIn("hong");
  await later(0);
  expect([walk.phone.isLocating, walk.alerts.currentAlert, walk.stored.size]).toEqual([false, undefined, 0]);
  expect(walk.heard()).toEqual([]);
});

test.each([
  ["another shop in the same building", { id: "B2", name: "面馆" }, false],
  ["the same place", { id: "B仁和药店", name: "药店" }, true],
  ["a place without an id, ten steps away", { id: "", name: "药店" }, true],
])("%s", async (_, place, isOn) => {
  const { alerts } = createWalkWithAlerts();
  await alerts.setProximityAlert(pharmacy);
  const { latitude, longitude } = pharmacy;
  expect(alerts.isAlertOf({ ...place, location: { latitude: latitude + 0.00005, longitude } })).toBe(isOn);
});

test.each(["[]", "{", '{"id":"1"}'])("what is stored as %s is thrown away", async (text) => {
  const { alerts, stored } = createWalkWithAlerts(new Map([["proximity_alert", text]]));
  await later(0);
  expect([alerts.currentAlert, stored.size]).toEqual([undefined, 0]);
});
