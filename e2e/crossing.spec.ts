import AxeBuilder from "@axe-core/playwright";
import { expect, test } from "@playwright/test";
import { encode } from "jpeg-js";
import { writeCameraFilm } from "./camera-film.ts";
import { testFlags } from "./chromium-flags.ts";
import { findChromium } from "../scripts/set-up.mjs";

type Colour = readonly [red: number, green: number, blue: number];

const [width, height] = [540, 960];
/** At 30 frames a second. */
const framesPerLamp = 150;

/** A street with a lamp across it, as the camera sees it. */
function photograph(lit: "red" | "green") {
  const data = Buffer.alloc(width * height * 4);
  const paint = ([red, green, blue]: Colour, x: number, y: number, across: number, down: number, isRound = false) => {
    for (let row = 0; row < down; row++) {
      for (let column = 0; column < across; column++) {
        if (isRound && Math.hypot(column - across / 2 + 0.5, row - down / 2 + 0.5) > across / 2) continue;
        data.set([red, green, blue, 255], ((y + row) * width + x + column) * 4);
      }
    }
  };
  paint([168, 196, 222], 0, 0, width, height);
  paint([150, 140, 130], 0, 150, 210, 500);
  paint([120, 126, 138], 280, 210, 260, 440);
  paint([92, 94, 98], 0, 625, width, 335);
  for (let stripe = 0; stripe < 8; stripe++) paint([225, 225, 220], 15 + stripe * 65, 675, 30, 200);
  paint([95, 98, 102], 258, 350, 4, 280);
  paint([28, 30, 32], 240, 270, 40, 118);
  const dark: Colour = [44, 44, 46];
  const lamps = [
    lit === "red" ? ([250, 50, 35] as const) : dark,
    dark,
    lit === "green" ? ([40, 240, 160] as const) : dark,
  ];
  for (const [place, colour] of lamps.entries()) paint(colour, 244, 274 + place * 39, 32, 32, true);
  return encode({ data, width, height }, 85).data;
}

function makeFilm() {
  const [red, green] = [photograph("red"), photograph("green")];
  const pictures = [...Array<Buffer>(framesPerLamp).fill(red), ...Array<Buffer>(framesPerLamp).fill(green)];
  return writeCameraFilm("crossing", pictures);
}

test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: [...testFlags, `--use-file-for-fake-video-capture=${makeFilm()}`],
  },
});

test("from one tap to the next the user hears of the lamp across the road", async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming&quickAction=traffic_light_detection");
  const spoken = () => page.evaluate(() => window.phone!.spoken.map(({ text }) => text));
  const playing = () =>
    page.evaluate(() => window.phone!.sounds.filter(({ state }) => state === "playing").map(({ asset }) => asset));
  const start = page.getByRole("button", { name: "开始识别" });
  await expect(start).toBeVisible();
  const before = await start.elementHandle();
  await page.evaluate(() => {
    window.phone!.cameraFilm = "camera";
  });
  // Another film means another camera, and with it another button.
  await page.waitForFunction((old) => !old?.isConnected, before);
  // The finder may not be there yet: it begins as soon as it is.
  await start.click();
  // A busy machine may fall behind, and the page says so: then one starts again.
  const hasFallenBehind = page.getByRole("button", { name: "知道了" });
  const listen = async () => {
    if (await hasFallenBehind.isVisible()) {
      await hasFallenBehind.click();
      await start.click();
    }
    return spoken();
  };
  await expect.poll(listen).toEqual(expect.arrayContaining(["已开始识别", "红灯", "绿灯"]));
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);

  const stop = page.getByRole("button", { name: "停止识别" });
  if (await stop.isVisible()) await stop.click();
  // It may also have fallen behind by then, as while the page was examined.
  await expect.poll(async () => (await spoken()).at(-1)).toMatch(/^(已停止识别|识别中断了.*)$/);
  expect(await playing()).toEqual([]);
});
