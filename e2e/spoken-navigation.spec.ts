import { fileURLToPath } from "node:url";
import { expect, test } from "@playwright/test";
import { chromiumFlags } from "./chromium-flags.ts";
import { findChromium } from "../scripts/set-up.mjs";

const sentences = fileURLToPath(new URL("../src/platform/simulated/recordings/two-sentences.wav", import.meta.url));

// A real microphone of the browser, which hears a sound file.
test.use({
  launchOptions: {
    executablePath: findChromium(),
    args: [...chromiumFlags, `--use-file-for-fake-audio-capture=${sentences}%noloop`],
  },
});

test.beforeEach(async ({ page }) => {
  await page.goto("/?phone=simulated&user=ming");
  await page.getByRole("button", { name: /^导航/ }).click();
  await page.getByRole("button", { name: "语音导航" }).click();
});

test("a spoken request is heard and understood, and nobody is promised a guide", async ({ page }) => {
  await page.evaluate(() => window.phone!.setSpeechText("导航去人民广场"));
  await page.getByRole("button", { name: "语音输入" }).click();
  await expect(page.getByText("听到：导航去人民广场")).toBeVisible({ timeout: 30_000 });
  const answer = "听懂了，步行导航到 人民广场，但导航还没有做好，现在不能带路";
  await expect(page.getByText(answer)).toBeVisible();
  const phone = await page.evaluate(() => {
    const { isMicrophoneOn, spoken, log } = window.phone!;
    return { isMicrophoneOn, said: spoken.at(-1)?.text, hasHeardSpeech: log.includes("VAD: 检测到开始说话") };
  });
  expect(phone).toEqual({ isMicrophoneOn: false, said: answer, hasHeardSpeech: true });
});

test("a tap tells how to hold, a finger that slides away cancels, and a refused microphone is named with a way out", async ({
  page,
}) => {
  const isMicrophoneOn = () => page.evaluate(() => window.phone!.isMicrophoneOn);
  const spoken = () => page.evaluate(() => window.phone!.spoken.map(({ text }) => text));
  await page.getByRole("button", { name: "按住说话" }).click();
  await expect.poll(spoken).toEqual(["请先双击并按住，说出您想了解什么"]);

  const { x, y } = (await page.getByRole("button", { name: "按住说话" }).boundingBox())!;
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await expect.poll(isMicrophoneOn).toBe(true);
  await page.mouse.move(x + 20, y + 120);
  await page.mouse.up();
  await expect.poll(isMicrophoneOn).toBe(false);
  await expect(page.getByText("取消发送")).toBeAttached();
  await expect.poll(async () => (await spoken()).slice(1)).toEqual(["取消发送"]);

  await page.evaluate(() => window.phone!.setPermission("microphone", "denied"));
  await page.getByRole("button", { name: "语音输入" }).click();
  await expect(page.getByText("需要开启麦克风，才能听您说话")).toBeVisible();
  await expect(page.getByRole("button", { name: "去设置" })).toBeVisible();
  await expect.poll(async () => (await spoken()).at(-1)).toContain("需要开启麦克风");
});
