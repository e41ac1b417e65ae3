import type { Page } from "playwright";
import type { Measurement } from "../measurement.ts";
import { watchThread } from "../thread-time.ts";

const turning = 20_000;

/** The navigation tab: how soon it says where the user is, and what it costs when they turn. */
const travel: Measurement = async ({ openApp, openModulePage }) => {
  const page = await openApp();
  await page.evaluate(async () => {
    const phone = window.phone!;
    phone.setPermission("locationWhenInUse", "granted");
    phone.setPermission("activityRecognition", "granted");
    await phone.platform.channels.invoke("amap_native", "startLocation");
  });
  await page.waitForTimeout(6000); // the tab's scripts come by themselves
  const { ready, heard } = await page.evaluate(async () => {
    const { log, spoken } = window.phone!;
    const start = performance.now();
    const until = async (isSo: () => boolean) => {
      while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 5));
      return performance.now() - start;
    };
    document.querySelector<HTMLElement>("nav button[aria-label^=导航]")!.click();
    return {
      ready: await until(() => log.some((line) => /播报.*当前位于/.test(line))),
      heard: await until(() => spoken.some(({ text }) => text.startsWith("当前位于"))),
    };
  });
  await page.getByRole("button", { name: /朝向/ }).click();
  await page.waitForTimeout(4000);
  const { changes, share } = await turn(page);
  return [
    ["from the tap on the tab to the place in words, positions running", ready, "ms"],
    ["until it is heard, after the name of the tab", heard, "ms"],
    ["pages and maps drawn anew while the phone turns for 20 s", changes, ""],
    ["the page's thread while it turns", share, "%"],
    ["the page's thread for 50 motion samples a second, four listeners", await feelMotion(await openModulePage()), "%"],
  ];
};
export default travel;

/** Once round in ten seconds. A map that is painted sets the size of its canvas, which the observer hears. */
async function turn(page: Page) {
  const worked = await watchThread(page);
  const changes = await page.evaluate(async (duration) => {
    let count = 0;
    const tab = document.querySelector("[data-tab=navigation]")!;
    const tile = tab.querySelector("button[aria-label*=朝向]")!;
    const observer = new MutationObserver((records) => {
      count += records.filter(({ target }) => !tile.contains(target)).length;
    });
    observer.observe(tab, { subtree: true, childList: true, attributes: true, characterData: true });
    for (let time = 0; time < duration; time += 100) {
      window.phone!.setHeading((time * 36) / 1000);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    observer.disconnect();
    return count;
  }, turning);
  return { changes, share: ((await worked()) / turning) * 100 };
}

async function feelMotion(page: Page) {
  const duration = 5000;
  await page.evaluate(async () => {
    const path = "/src/platform/browser/motion/browser-motion-sensors.ts";
    const { BrowserMotionSensors } = (await import(
      path
    )) as typeof import("../../../src/platform/browser/motion/browser-motion-sensors.ts");
    const sensors = new BrowserMotionSensors();
    for (let listener = 0; listener < 4; listener++) sensors.accelerometer(20, ({ x, y, z }) => Math.hypot(x, y, z));
    const accelerationIncludingGravity = { x: 0, y: 0, z: 9.8 };
    setInterval(() => dispatchEvent(new DeviceMotionEvent("devicemotion", { accelerationIncludingGravity })), 20);
  });
  const worked = await watchThread(page);
  await page.waitForTimeout(duration);
  return ((await worked()) / duration) * 100;
}
