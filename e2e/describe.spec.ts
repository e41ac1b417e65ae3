import { fileURLToPath } from "node:url";
import AxeBuilder from "@axe-core/playwright";
import { expect, test, type Page } from "@playwright/test";
import { encode } from "jpeg-js";
import { writeCameraFilm } from "./camera-film.ts";
import { testFlags } from "./chromium-flags.ts";
import { answerSlowly, playFault } from "./play-fault.ts";
import { findChromium } from "../scripts/set-up.mjs";

const sentences = fileURLToPath(new URL("../src/platform/simulated/recordings/two-sentences.wav", import.meta.url));

/** A film of a green wall, for the browser's camera. */
function makeFilm() {
  const [width, height] = [640, 480];
  const data = Buffer.alloc(width * height * 4);
  for (let at = 0; at < data.length; at += 4) data.set([30, 150, 60, 255], at);
  return writeCameraFilm("green-wall", [encode({ data, width, height }, 90).data]);
}

// The browser's own camera sees the film, and its microphone hears a sound file.
test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: [
      ...testFlags,
      `--use-file-for-fake-video-capture=${makeFilm()}`,
      `--use-file-for-fake-audio-capture=${sentences}%noloop`,
    ],
  },
});

const picture = (page: Page) => page.getByRole("button", { name: "双击识别画面，双击并按住提问" });
const ask = (page: Page) => page.getByRole("button", { name: "追问，双击并按住说话" });
const spoken = (page: Page) => page.evaluate(() => window.phone!.spoken.map(({ text }) => text).join(""));

async function openTab(page: Page) {
  await page.goto("/?phone=simulated&user=ming");
  await expect(picture(page)).toBeVisible();
}

test("a photo is told aloud, asked about, and kept in the conversation", async ({ page }) => {
  await openTab(page);
  const before = (await picture(page).elementHandle())!;
  await page.evaluate(() => {
    window.phone!.cameraFilm = "camera";
    window.phone!.speechSpeed = 5;
  });
  await expect.poll(() => before.evaluate((button) => button.isConnected)).toBe(false);
  await answerSlowly(page, "v1/image");
  await picture(page).click();
  const atFirstWord = await page.waitForFunction(
    () =>
      window.phone!.spoken.some(({ text }) => text !== "请稍等") && {
        sounds: window.phone!.sounds.map(({ asset }) => asset),
        isComplete: window.phone!.log.some((line) => line.startsWith("Lookout流处理完成")),
      },
  );
  expect(await atFirstWord.jsonValue()).toEqual({ sounds: ["sounds/shot.mp3"], isComplete: false });
  await expect.poll(() => spoken(page)).toContain("主要是绿色");
  expect((await new AxeBuilder({ page }).analyze()).violations).toEqual([]);

  await page.evaluate(() => window.phone!.setSpeechText("上面写着什么"));
  await ask(page).hover();
  await page.mouse.down();
  await expect(page.getByRole("button", { name: "松开发送" })).toBeVisible();
  await page.waitForFunction(() => window.phone!.isMicrophoneOn);
  await page.waitForTimeout(1000);
  await page.mouse.up();
  await expect.poll(() => spoken(page)).toMatch(/上面写着|能读出来的文字/);
  expect(await page.evaluate(() => window.phone!.sounds.length)).toBe(1);

  await page.getByRole("button", { name: /^对话，/ }).click();
  const messages = page.locator("li:has([data-message])");
  await expect(messages).toHaveCount(4);
  await expect(messages.nth(1)).toContainText("绿色");
  await expect(messages.nth(2)).toContainText("上面写着什么");
  await expect(messages.nth(3)).toContainText(/上面写着|能读出来的文字/);
});

test("a long answer leaves the button for more questions in reach", async ({ page }) => {
  await openTab(page);
  const pieces = Array.from({ length: 40 }, (_, row) => `第${row + 1}排是一张长桌，上面放着许多书。`);
  await playFault(page, { path: "v1/image", stream: { pieces, pause: 0 } });
  await picture(page).click();
  await expect(page.getByText("第40排")).toBeAttached();
  await expect(ask(page)).toBeInViewport({ ratio: 1 });
});

test("while an answer is awaited a press is answered, and a link takes the user and the answer along", async ({
  page,
}) => {
  await openTab(page);
  await page.evaluate(() => void (window.phone!.speechSpeed = 5));
  const stream = { silenceBefore: 2000, pieces: ["前面是一扇门。", "门开着。"], pause: 500 };
  await playFault(page, { path: "v1/image", stream });
  await picture(page).click();
  await page.waitForFunction(() => window.phone!.sounds.length > 0);
  await picture(page).click();
  await expect(picture(page)).toBeFocused();
  await expect.poll(() => spoken(page)).toMatch(/^请稍等/);
  await page.evaluate(() => window.phone!.openLink("kestrova://chat"));
  await expect(page.getByRole("heading", { name: "对话" })).toBeFocused();
  const heard = () =>
    page.evaluate(() => window.phone!.spoken.filter(({ state }) => state === "done").map(({ text }) => text));
  await expect.poll(heard).toEqual(expect.arrayContaining(["已打开对话", "前面是一扇门。", "门开着。"]));
});

test("a volume key takes a photo and leaves the screen reader in its place", async ({ page }) => {
  await openTab(page);
  await page.getByRole("button", { name: /^设置，/ }).click();
  await page.getByRole("button", { name: "音量键快捷操作" }).click();
  await page.getByRole("button", { name: /^音量加/ }).click();
  await page.getByRole("radio", { name: "拍照识别" }).click();
  await page.getByRole("button", { name: "返回" }).click();
  await page.getByRole("button", { name: /^识别，/ }).click();
  await expect(picture(page)).toBeVisible();
  await page.getByRole("button", { name: "帮助" }).focus();
  await page.evaluate(() => window.phone!.pressVolumeKey("up"));
  await expect.poll(() => spoken(page)).toContain("杯子");
  await expect(page.getByRole("button", { name: "帮助" })).toBeFocused();
});
