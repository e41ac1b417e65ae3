import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { until, wait } from "../test-app.ts";
import { openPhotoPage, type PhotoPage } from "./test-photo-page.ts";

let page: PhotoPage;
beforeAll(async () => {
  page = await openPhotoPage();
});
beforeEach(() => page.getReady());
afterAll(() => page.close());

const noNetwork = "没有网络连接，请检查网络设置";
const noAnswer = "网络响应超时，请稍后再试";
const failures: Record<string, { go: (page: PhotoPage) => unknown; says: string; heard?: string }> = {
  "no network": {
    go: ({ phone, tap }) => {
      phone.setOnline(false);
      tap();
    },
    says: noNetwork,
  },
  "the network goes while a question is understood": {
    go: async ({ phone, hold, letGo }) => {
      await hold("look");
      phone.setOnline(false);
      letGo();
    },
    says: noNetwork,
  },
  "the answer breaks off": {
    go: async ({ addFault, tap }) => {
      await addFault({ pieces: ["前面是一扇门。", "门"], dropAfter: 1 });
      tap();
    },
    says: noAnswer,
    heard: "前面是一扇门。",
  },
  "the answer falls silent": {
    go: async ({ addFault, tap, limitAnswerGaps }) => {
      limitAnswerGaps(1500);
      await addFault({ pieces: ["前面是一扇门。", "门"], silenceAfter: { piece: 1, ms: 5000 } });
      tap();
    },
    says: noAnswer,
    heard: "前面是一扇门。",
  },
  "the answer is empty": {
    go: async ({ addFault, tap }) => {
      await addFault({ empty: true });
      tap();
    },
    says: "识别失败，请稍后再试",
  },
  "the microphone is refused": {
    go: ({ phone, bloc }) => {
      phone.setPermission("microphone", "permanentlyDenied");
      bloc.add({ type: "LongPressStarted", intent: "look" });
    },
    says: "需要开启麦克风，才能提问",
  },
  "the finger is lifted to answer the phone's question": {
    go: ({ bloc, letGo }) => {
      bloc.add({ type: "LongPressStarted", intent: "look" });
      letGo();
    },
    says: "请先双击并按住，说出您想了解什么",
  },
  "nothing was said": {
    go: async ({ phone, hold, letGo }) => {
      await phone.setSpeechText("");
      await hold("look");
      letGo();
    },
    says: "没有听清，请按住再说一次",
  },
  "a call comes while the user speaks": {
    go: async ({ phone, hold }) => {
      await hold("look");
      phone.interruptAudio(true);
      phone.interruptAudio(false);
    },
    says: "提问中断了，请再问一次",
  },
  "the button is let go before the phone listens": {
    go: async ({ bloc, letGo, reached }) => {
      bloc.add({ type: "LongPressStarted", intent: "look" });
      await reached("Recording");
      letGo();
    },
    says: "没有听清，请按住再说一次",
  },
  "the camera takes no photo": {
    go: ({ phone, tap }) => {
      phone.unplugCamera(12_000);
      tap();
    },
    says: "拍照失败，请重试",
  },
};

test.each(Object.entries(failures))(
  "%s: one sentence says so, and the page is free again",
  async (_, { go, says, heard }) => {
    await go(page);
    await expect.poll(page.spoken).toContain(says);
    // What tells of it may lie over this page, and doesn't silence it.
    const isCovered = page.pages.top.name !== "/main";
    if (isCovered) page.shown.set(false);
    const sentence = () => page.phone.spoken.find(({ text }) => text === says)!;
    await until(() => sentence().state !== "speaking");
    expect(sentence().state).toBe("done");
    if (isCovered) page.shown.set(true);
    await page.isOver();
    await wait(300);
    // On a busy machine the wait may be long enough for a word of comfort.
    expect(page.spoken().filter((text) => text !== heard && text !== "请稍等")).toEqual([says]);
    expect(page.phone.isMicrophoneOn).toBe(false);
  },
);
