import { expect, test, type Locator, type Page } from "@playwright/test";

const picture = "双击识别画面，双击并按住提问";
const photos = (page: Page) =>
  page.evaluate(() => {
    const { files } = window.phone!.platform;
    return files.list(files.documentsDirectory).filter((path) => path.includes("/image/"));
  });

async function openChat(page: Page) {
  await page.getByRole("button", { name: /^对话，/ }).click();
  await expect(page.locator("[data-message]").first()).toBeVisible();
}

/** Asks about what is before the camera: a photo with its question, and an answer. */
async function askAboutPhoto(page: Page) {
  await expect(page.getByRole("button", { name: picture })).toBeVisible();
  await page.evaluate(() => window.phone!.setSpeechText("杯子在哪里"));
  await page.getByRole("button", { name: picture }).hover();
  await page.mouse.down();
  await page.waitForFunction(() => window.phone!.isMicrophoneOn);
  await page.waitForTimeout(1000);
  await page.mouse.up();
  await expect(page.getByRole("button", { name: "追问，双击并按住说话" })).toBeVisible();
  await page.waitForFunction(() => window.phone!.spoken.every(({ state }) => state !== "speaking"));
}

/** What is heard of an action on a message. */
async function hear(page: Page, message: Locator, action: string) {
  const before = await page.evaluate(() => window.phone!.spoken.length);
  await message.click({ delay: 700 });
  const bar = page.getByRole("dialog", { name: "操作" });
  await expect(bar.getByRole("button").first()).toBeFocused();
  await bar.getByRole("button", { name: action }).click();
  await page.waitForFunction(
    (count) => window.phone!.spoken.slice(count).some(({ state }) => state === "done"),
    before,
  );
  return page.evaluate((count) => window.phone!.spoken.slice(count).map(({ text }) => text), before);
}

test("what is done with a message ends in one true sentence, and what was deleted stays deleted", async ({
  page,
  context,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await page.goto("/?phone=simulated&user=ming");
  await askAboutPhoto(page);
  await openChat(page);
  const messages = page.locator("[data-message]");
  const [photo, question, answer] = [messages.nth(0), messages.nth(1), messages.nth(2)];
  await expect(photo).toHaveAccessibleName("我发送的图片");

  expect(await hear(page, question, "复制")).toEqual(["已复制"]);
  await expect(question).toBeFocused();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("杯子在哪里");
  expect(await hear(page, photo, "保存")).toEqual(["图片已成功保存到相册"]);

  await page.evaluate(() => {
    const { platform, photoLibrary } = window.phone!;
    photoLibrary.isFull = true;
    platform.links.copyText = () => Promise.reject(new DOMException("refused", "NotAllowedError"));
  });
  expect(await hear(page, question, "复制")).toEqual(["复制失败，请重试"]);
  expect(await hear(page, photo, "保存")).toEqual(["图片保存失败"]);

  await page.evaluate(() => {
    const { databases } = window.phone!.platform;
    const transact = databases.transact.bind(databases);
    databases.transact = () => {
      databases.transact = transact;
      return Promise.reject(new DOMException("The disk is full", "QuotaExceededError"));
    };
  });
  expect(await hear(page, photo, "删除")).toEqual(["删除失败，请重试"]);
  await expect(photo).toBeFocused();

  const isSmall = (path: string) => path.endsWith("_thumb.jpg");
  for (const path of (await photos(page)).filter((one) => !isSmall(one))) {
    await page.evaluate((lost) => window.phone!.platform.files.delete(lost), path);
  }
  expect(await hear(page, photo, "保存")).toEqual(["原图片文件不存在"]);

  const said = (await answer.textContent())!;
  expect(await hear(page, question, "删除")).toEqual(["已删除"]);
  await expect(messages).toHaveText([said]);
  await expect(messages).toBeFocused();
  expect(await photos(page)).toEqual([]);
  await page.reload();
  await openChat(page);
  await expect(messages).toHaveText([said]);
});
