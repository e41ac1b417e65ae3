import { beforeAll, expect, test } from "vitest";
import { page } from "vitest/browser";
import { pause } from "../platform/waiting/pause.ts";
import { PageStack } from "../ui/pages/page-stack.ts";
import { showTestApp } from "./test-app-page.ts";

let app: Awaited<ReturnType<typeof showTestApp>>;
beforeAll(async () => {
  app = await showTestApp();
  app.phone.setPermission("photos", "granted");
  // A browser's opens only just after a touch.
  Object.defineProperty(app.phone.photoLibrary, "isReadyToPick", { value: true });
  await page.getByRole("button", { name: /^对话，4之/ }).click();
});

const askForLatest = () => app.phone.openLink("kestrova://recognize-latest-photo");
const albumButton = () => page.getByRole("button", { name: "从相册选照片" });
const description = "一扇蓝色的门。";

async function picture() {
  const canvas = new OffscreenCanvas(300, 200);
  canvas.getContext("2d")!.fillRect(0, 0, 150, 200);
  return canvas.convertToBlob({ type: "image/png" });
}

/** How many photos have been sent so far. */
async function sent() {
  const received = await app.phone.platform.fetch("/local/received?path=v1/image");
  return ((await received.json()) as { times?: number }).times ?? 0;
}

const answerWith = (text: string) =>
  app.phone.platform.fetch("/local/faults", {
    method: "POST",
    body: JSON.stringify({ path: "v1/image", stream: { pieces: [text] } }),
  });

type Case = { way: () => unknown; says?: string; sends?: number };

async function allowInSettings() {
  await page.getByRole("button", { name: "去设置" }).click();
  app.phone.toBackground();
  app.phone.spoken.length = 0; // what was missing may have been told by then
  app.phone.setPermission("photos", "granted");
  app.phone.toForeground();
}

const cases: Record<string, Case> = {
  "the album may not be opened": {
    way: () => {
      app.phone.setPermission("photos", "permanentlyDenied");
      askForLatest();
    },
    says: "还没有获得相册权限，请去设置里允许",
  },
  "the album may not be opened until the user comes back from the settings": {
    way: async () => {
      app.phone.setPermission("photos", "permanentlyDenied");
      app.phone.photoLibrary.photos.length = 0;
      askForLatest();
      await allowInSettings();
    },
    says: "相册中没有照片",
  },
  "no photo is chosen": {
    way: async () => {
      app.phone.photoLibrary.pick = async () => undefined;
      await albumButton().click();
      await expect.element(albumButton()).toHaveFocus();
    },
  },
  "a link asks the camera's page for the album, and no photo is chosen": {
    way: async () => {
      app.phone.photoLibrary.pick = async () => undefined;
      // A browser is ready only for seconds after a touch.
      Object.defineProperty(app.phone.photoLibrary, "isReadyToPick", { value: true });
      app.phone.openLink("kestrova://lookout?action=album");
      await expect.element(albumButton()).toHaveFocus();
    },
    says: "已打开手机相册",
  },
  "a link asks for the album, which is allowed then": {
    way: async () => {
      app.phone.photoLibrary.pick = async () => undefined;
      app.phone.setPermission("photos", "permanentlyDenied");
      app.phone.openLink("kestrova://recognize-album-photo");
      await allowInSettings();
    },
    says: "已打开手机相册",
  },
  "a link asks for the album, which may not be opened": {
    way: () => {
      app.phone.setPermission("photos", "permanentlyDenied");
      app.phone.openLink("kestrova://recognize-album-photo");
    },
    says: "还没有获得相册权限，请去设置里允许",
  },
  "the album is empty": {
    way: () => {
      app.phone.photoLibrary.photos.length = 0;
      askForLatest();
    },
    says: "相册中没有照片",
  },
  "the app can't look into the album": {
    way: async () => {
      const { photoLibrary } = app.phone;
      const { newest } = photoLibrary;
      Object.assign(photoLibrary, { newest: undefined });
      askForLatest();
      await expect.element(albumButton()).toHaveFocus();
      Object.assign(photoLibrary, { newest });
    },
    says: "浏览器看不到相册，请自己选一张",
  },
  "the file is no picture": {
    way: () => {
      app.phone.photoLibrary.photos.push({ name: "a/b\\c.png", image: new Blob(["no picture"]) });
      askForLatest();
    },
    says: "这张图片打不开，请换一张试试",
  },
  "a second request comes at once": {
    way: async () => {
      await answerWith("一只猫。");
      app.phone.photoLibrary.photos.push({ name: "", image: await picture() });
      askForLatest();
      askForLatest();
    },
    says: "一只猫。",
    sends: 1,
  },
};

test.each(Object.entries(cases))("%s: one sentence at most, and the next photo is described", async (_, wanted) => {
  const { phone, get } = app;
  const { way, says, sends = 0 } = wanted;
  phone.spoken.length = 0;
  const before = await sent();
  await way();
  // Who waits is asked to.
  // But for the words of comfort, which a busy machine brings along.
  const heard = () => phone.spoken.map(({ text }) => text).filter((text) => !text.endsWith("请稍等"));
  if (says) await expect.poll(heard).toContain(says);
  // By then anything more would have been said.
  await pause(1500);
  expect(heard()).toEqual(says ? [says] : []);
  expect((await sent()) - before).toBe(sends);

  get(PageStack).popToFirst();
  await expect.element(albumButton()).toBeVisible();
  phone.setPermission("photos", "granted");
  phone.photoLibrary.photos.push({ name: "门.png", image: await picture() });
  await answerWith(description);
  askForLatest();
  await expect.poll(heard).toContain(description);
  await expect.element(page.getByRole("listitem").last()).toHaveTextContent(description);
});
