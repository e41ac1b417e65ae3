import { expect, test } from "vitest";
import { LightTracker } from "./light-tracker.ts";
import type { Picture } from "./picture.ts";
import type { TrafficLight } from "./traffic-light.ts";

const plain = (colour: readonly number[]): Picture => ({
  rgba: new Uint8Array(1000 * 1000 * 4).map((_, at) => colour[at % 4]!),
  width: 1000,
  height: 1000,
});
const reddish = plain([200, 100, 100, 255]);
const grey = plain([150, 150, 150, 255]);

const lamp = (prob: number, size = 110, label: 0 | 1 = 0, x = 400): TrafficLight => ({
  x,
  y: 400,
  width: size,
  height: size,
  label,
  prob,
});

function startTracker() {
  const tracker = new LightTracker();
  const update = (time: number, finalLights: TrafficLight[], rawLights = finalLights, picture = reddish) =>
    tracker.updateTracks({ picture, time, finalLights, rawLights });
  const tracks = () => tracker.tracks.map(({ light, hits, misses }) => [light.label, hits, misses]);
  return { tracker, update, tracks };
}

test("a large, sure light counts at once, a small one when it was seen twice", () => {
  const { update, tracks } = startTracker();
  expect(update(0, [lamp(0.8)])).toHaveLength(1);
  const small = startTracker();
  expect(small.update(0, [lamp(0.6, 20)])).toEqual([]);
  expect(small.update(250, [lamp(0.6, 20, 0, 405)])).toHaveLength(1);
  expect(tracks()).toEqual([[0, 1, 0]]);
});

test("a light that isn't found any more fades, and is gone at once where nothing has its colour", () => {
  const { tracker, update, tracks } = startTracker();
  update(0, [lamp(0.9)]);
  const probs = [250, 500, 750].map((time) => {
    update(time, []);
    return tracker.tracks[0]?.light.prob.toFixed(3);
  });
  expect(probs).toEqual(["0.675", "0.506", undefined]);
  update(1000, [lamp(0.65)]);
  update(1250, [], [], grey);
  expect(tracks()).toEqual([]);
});

test("the other colour in its place fades it faster, and a new light of its colour takes its place", () => {
  const { update, tracks } = startTracker();
  update(0, [lamp(0.8)]);
  update(250, [lamp(0.8, 110, 1)]);
  expect(tracks()).toEqual([[1, 1, 0]]);
  update(500, [lamp(0.8, 110, 1, 800)]);
  expect(tracks()).toEqual([[1, 1, 0]]);
});

test("a light that no second look has confirmed must be seen three times, and is soon forgotten", () => {
  const { update, tracks } = startTracker();
  const raw = [lamp(0.6, 20), lamp(0.5, 20, 0, 800)];
  expect(update(0, [], raw)).toEqual([]);
  expect(tracks()).toEqual([[0, 1, 0]]);
  update(200, [], raw);
  expect(update(400, [], raw)).toHaveLength(1);
  update(1101, []);
  expect(tracks()).toEqual([]);
});
