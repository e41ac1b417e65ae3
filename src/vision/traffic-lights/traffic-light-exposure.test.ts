import { expect, test } from "vitest";
import { TrafficLightExposure } from "./traffic-light-exposure.ts";

function startExposure(lightLevel = "normal") {
  let users = 0;
  const camera = {
    lightLevel,
    acquireExposureLock: async () => {
      users++;
    },
    releaseExposureLock: async () => {
      users--;
    },
    getExposureInfo: async () => {
      if (lightLevel === "broken") throw new Error("no camera");
      return lightLevel === "none" ? undefined : {};
    },
  };
  return { exposure: new TrafficLightExposure(camera), users: () => users };
}

test("night is claimed once, however often it is applied, and given back once", async () => {
  const { exposure, users } = startExposure();
  await exposure.release();
  expect(users()).toBe(0);
  // Chosen while nothing runs, then applied again by the start.
  await exposure.applyExposureMode("night");
  await exposure.applyExposureMode("night");
  expect(users()).toBe(1);
  await exposure.applyExposureMode("day");
  await exposure.release();
  expect(users()).toBe(0);
});

test.each([
  ["veryDim", "night"],
  ["dim", "night"],
  ["normal", "day"],
  ["unknown", "day"],
  ["none", "day"],
  ["broken", "day"],
])("in the light %s auto means %s", async (level, mode) => {
  expect(await startExposure(level).exposure.resolveExposureMode("auto")).toBe(mode);
  expect(await startExposure(level).exposure.resolveExposureMode("night")).toBe("night");
});
