import { expect, test, type Page } from "@playwright/test";

/** What a friend shares: a picture with so many bytes after it, or something else. */
type Shared = { name: string; type: string; text?: string; size?: number };

const photo: Shared = { name: "photo.jpg", type: "image/jpeg" };
const video: Shared = { name: "film.mp4", type: "video/mp4", text: "no film" };
const mostBytes = 20 * 1024 * 1024;
const unreadable = "这张图片打不开，请换一张试试";

/** Without a sentence the photo's page opens. */
const shares: Record<string, { files: Shared[]; says?: string }> = {
  "a photo": { files: [photo] },
  "three at once": { files: [photo, video, photo] },
  "a photo of 20 MiB": { files: [{ ...photo, size: mostBytes }] },
  "one byte more": { files: [{ ...photo, size: mostBytes + 1 }], says: "图片太大，请分享不超过20兆的图片" },
  "a video": { files: [video], says: "只能识别图片，请重新分享一张照片" },
  "a text called .jpg": { files: [{ ...photo, text: "no picture" }], says: unreadable },
  "a broken photo": { files: [{ ...photo, text: "\u00ff\u00d8\u00ff" }], says: unreadable },
  "a GIF": { files: [{ name: "a.gif", type: "image/gif", text: "GIF89a" }], says: unreadable },
  "a file that is gone": { files: [{ ...photo, text: "" }], says: unreadable },
};

async function share(page: Page, files: Shared[], startsApp = false) {
  const started = startsApp && page.waitForEvent("load");
  await page.evaluate(
    async ([shared, isStart]) => {
      const made = shared.map(async ({ name, type, text, size }) => {
        if (text !== undefined) {
          return new File([Uint8Array.from(text, (letter) => letter.charCodeAt(0))], name, { type });
        }
        const canvas = new OffscreenCanvas(400, 300);
        canvas.getContext("2d");
        const picture = await canvas.convertToBlob({ type });
        return new File([picture, new Uint8Array(size ? size - picture.size : 0)], name, { type });
      });
      // A reload ends this document before it could answer.
      const sharing = Promise.all(made).then((all) => window.phone![isStart ? "startByShare" : "share"](all));
      if (!isStart) await sharing;
    },
    [files, startsApp] as const,
  );
  await started;
}

/** But for the word of comfort, which a busy machine's photo brings along. */
const heard = async (page: Page) => {
  const spoken = await page.evaluate(() => window.phone?.spoken.map(({ text }) => text) ?? []);
  return spoken.filter((text) => text !== "请稍等");
};
const copies = (page: Page) =>
  page.evaluate(() => {
    const { files } = window.phone!.platform;
    return files.list(files.temporaryDirectory).filter((path) => /image|share/.test(path));
  });
const title = (page: Page) => page.getByRole("heading", { name: "照片识别" });

async function openApp(page: Page) {
  await page.goto("/?phone=simulated&user=ming");
  await expect(page.getByRole("navigation")).toBeVisible();
}

async function isAnswered(page: Page, says: string | undefined) {
  if (says) await expect.poll(() => heard(page)).toEqual([says]);
  else {
    await expect(title(page)).toBeVisible();
    await expect(page.getByRole("img", { name: "要识别的照片" })).toBeVisible();
    expect(await heard(page)).toEqual([]);
    await page.getByRole("button", { name: "返回" }).click();
  }
  await expect(title(page)).toHaveCount(0);
  await expect.poll(() => copies(page)).toEqual([]);
}

for (const [name, { files, says }] of Object.entries(shares)) {
  test(`${name}: starts the app, and comes to the running one`, async ({ page }) => {
    await openApp(page);
    await share(page, files, true);
    await isAnswered(page, says);
    await openApp(page);
    await page.evaluate(() => window.phone!.toBackground());
    await share(page, files);
    await page.evaluate(() => window.phone!.toForeground());
    await isAnswered(page, says);
  });
}

test("a photo that was open when the app was ended doesn't come back", async ({ page }) => {
  await openApp(page);
  await share(page, [photo], true);
  await expect(title(page)).toBeVisible();
  await openApp(page);
  await expect.poll(() => copies(page)).toEqual([]);
  await expect(title(page)).toHaveCount(0);
});

test("nobody is logged in: one sentence, and nothing is kept for the next user", async ({ page }) => {
  await page.goto("/?phone=simulated&share=photo");
  await expect.poll(() => heard(page)).toEqual(["请先登录，再重新分享照片"]);
  await openApp(page);
  await expect.poll(() => copies(page)).toEqual([]);
  await expect(title(page)).toHaveCount(0);
});
