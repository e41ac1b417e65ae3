/*
 * Judges how lifts are felt in two independent ways. Rides are first drawn and checked in the
 * benchmark's own process, without a page, which gives the shares told rightly and the delays.
 * Then the app is led through its floor detection, from permissions and calibration to the start
 * of a ride, and its thread is watched for 20 seconds.
 */
import { drawRides, isRightlyTold, rideScenes } from "../../../src/navigation/floors/ride/test-rides.ts";
import { median, type Figure, type Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const rides = 300;
const seconds = 20;

/** Rides in all kinds of lifts, the same each time, and what feeling one costs the page. */
const floors: Measurement = async ({ openApp }) => {
  const told = Object.entries(rideScenes).map(([name, scene]): Figure => {
    // If 285 of the 300 rides are told rightly, the figure is 95 %.
    const right = drawRides(scene, rides).filter((events) => isRightlyTold(events, scene));
    return [`arrival told rightly: ${name}`, (right.length / rides) * 100, "%"];
  });
  const straight = drawRides(rideScenes.straight, rides).flat();
  // Takes the events of all straight rides, also of those not told rightly. The events count in
  // seconds, the figures in milliseconds.
  const delay = (what: string, since: "afterStart" | "afterStop") =>
    median(straight.filter((event) => event.what === what).map((event) => event[since])) * 1000;

  const page = await openApp();
  await page.evaluate(() => {
    window.phone!.setPermission("activityRecognition", "granted");
    window.phone!.setPermission("locationWhenInUse", "granted");
  });
  await page.getByRole("slider", { name: "识别模式" }).click();
  await page.getByRole("button", { name: "楼层检测" }).click();
  await page.getByRole("button", { name: /^自动检测楼层。/ }).click();
  await page.getByRole("textbox", { name: "大楼名称" }).fill("银河大厦");
  // The pressure changes after a floor is calibrated, so floor 1 gets the phone's first value and
  // floor 9 gets 1010.4. That lies 2.85 hPa below 1013.25; at some 8.4 metres per hPa it is about
  // 24 metres, or eight floors of three.
  for (const floor of ["1", "9"]) {
    await page.getByRole("textbox", { name: "输入楼层数字" }).first().fill(floor);
    await page.getByRole("button", { name: "校准", exact: true }).first().click();
    // The same as a ride of eight floors.
    await page.evaluate(() => window.phone!.setPressure(1010.4));
    await page.waitForTimeout(500);
  }
  await page.getByRole("button", { name: "完成" }).click();
  // Higher pressure means lower down: this takes the phone back from the ninth floor before the
  // ride starts.
  await page.evaluate(() => window.phone!.setPressure(1013.25));
  await page.getByRole("button", { name: /^开始乘坐电梯/ }).click();
  await page.waitForTimeout(1500);
  const worked = await watchThread(page, "ScriptDuration");
  await page.waitForTimeout(seconds * 1000);
  // Milliseconds of work become a percentage: one per cent of 20 seconds is 200 ms, so 100 ms of
  // work are 0.5 %.
  const waiting = (await worked()) / (seconds * 10);
  return [
    ...told,
    ["from the car's start to the hum", delay("moving", "afterStart"), "ms"],
    ["from the car's stop to the arrival", delay("arrived", "afterStop"), "ms"],
    ["the page's thread while a ride is felt", waiting, "%"],
  ];
};
export default floors;
