import { beforeAll, test } from "vitest";
import { casesOf, expectOneSentence, speechPath, startAppThatHears, type App, type WayOut } from "./test-question.ts";

let app: App;
beforeAll(async () => {
  app = await startAppThatHears();
});

const noNetwork = "没有网络连接，请检查网络设置";
const holdHint = "请先双击并按住，说出您想了解什么";

const waysOut: Record<string, WayOut> = {
  "the finger slides away": {
    way: ({ bloc, letGo }) => {
      bloc.add({ type: "VoicePointerMoved", distance: 60 });
      letGo();
    },
    says: { recording: "取消发送" },
  },
  "the finger is lifted to answer the phone": {
    way: ({ letGo, allow }) => {
      letGo();
      allow();
    },
    says: { "the phone asks whether it may listen": holdHint },
  },
  // The page that opens says so.
  "the phone may not listen": {
    way: ({ refuse }) => refuse(),
    says: { "the phone asks whether it may listen": "" },
  },
  "nothing was said": {
    way: async ({ app, letGo }) => {
      await app.phone.setSpeechText("");
      letGo();
    },
    says: { recording: "没有听清，请按住再说一次" },
  },
  "a call": {
    way: ({ app, allow }) => {
      app.phone.interruptAudio(true);
      app.phone.interruptAudio(false);
      allow();
    },
    says: { recording: "提问中断了，请再问一次" },
  },
  "no network": {
    way: ({ app, letGo }) => {
      app.phone.setOnline(false);
      letGo();
    },
    says: { recording: noNetwork, recognising: noNetwork },
  },
  "a service that refuses": {
    way: async ({ app, letGo }) => {
      await app.addFault(speechPath, { status: 500, times: 9 });
      letGo();
    },
    says: { recording: "语音识别失败：服务异常" },
  },
};

test.each(casesOf(waysOut))("$stage: $name", (one) => expectOneSentence(app, one));
