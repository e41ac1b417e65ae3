import { expect, test } from "vitest";
import type { Picture } from "./picture.ts";
import { cropAround, matchInCrop, SmallTargetConfirmer } from "./small-target-confirmer.ts";
import type { TrafficLight } from "./traffic-light.ts";

const lamp = (x: number, y: number, width: number, height: number, label: 0 | 1 = 1): TrafficLight => ({
  x,
  y,
  width,
  height,
  label,
  prob: 0.8,
});
const frame = { width: 1080, height: 1920 };

test.each([
  ["a far light", lamp(500, 900, 10, 25), frame, [425, 833, 160]],
  ["a nearer one", lamp(500, 900, 60, 60), frame, [370, 770, 320]],
  ["one in the corner", lamp(1070, 0, 10, 10), frame, [920, 0, 160]],
  ["a picture smaller than the crop", lamp(50, 50, 10, 10), { width: 120, height: 90 }, [10, 0, 90]],
] as const)("the second look at %s", (_, light, size, expected) => {
  const { x, y, width } = cropAround(light, size);
  expect([x, y, width]).toEqual(expected);
});

test("a light is found again by its colour and place", () => {
  const light = lamp(500, 900, 20, 20);
  const [there, beside, away] = [lamp(503, 902, 20, 20), lamp(525, 900, 20, 20), lamp(700, 900, 20, 20)];
  expect(matchInCrop(light, [beside, there, away], frame)).toBe(there);
  expect(matchInCrop(light, [away, beside], frame)).toBe(beside);
  expect(matchInCrop(light, [away, lamp(500, 900, 20, 20, 0), lamp(495, 890, 90, 90, 0)], frame)).toBeUndefined();
});

test("only small lights are looked at again, and those that aren't found a second time are dropped", async () => {
  const picture: Picture = { rgba: new Uint8Array(1080 * 1920 * 4), ...frame };
  const [large, far, mistaken] = [lamp(300, 300, 60, 60), lamp(500, 900, 20, 20), lamp(900, 900, 20, 20)];
  const looks: string[] = [];
  const confirmer = new SmallTargetConfirmer(async ({ width }, look) => {
    looks.push(`${look} ${width}`);
    return looks.length === 1 ? [lamp(72, 71, 18, 18)] : [];
  });
  expect(await confirmer.confirmSmallTargets([large, far, mistaken], picture)).toEqual({
    lights: [large, lamp(502, 901, 18, 18)],
    dropped: [mistaken],
    checked: 2,
    kept: 1,
    rejected: 1,
  });
  expect(looks).toEqual(["second 160", "second 160"]);
});
