import { beforeAll, expect, test } from "vitest";
import { Assistant } from "../../agents/assistant.ts";
import { wait } from "../test-app.ts";
import {
  answer,
  casesOf,
  expectOneSentence,
  openChat,
  speechPath,
  stages,
  startAppThatHears,
  type App,
  type WayOut,
} from "./test-question.ts";

let app: App;
beforeAll(async () => {
  app = await startAppThatHears();
});

const waysOut: Record<string, WayOut> = {
  "another tab": {
    way: ({ hide, allow }) => {
      hide("tab");
      allow();
    },
    says: { "the phone asks whether it may listen": "", recording: "", recognising: "", sent: "", answering: "" },
  },
  "the background": {
    way: async ({ app, hide, show }) => {
      app.phone.toBackground();
      hide("app");
      await wait(400);
      app.phone.toForeground();
      show();
    },
    says: { recording: "刚才的提问中断了，请再问一次", sent: "", answering: "" },
  },
};

test.each(casesOf(waysOut))("$stage: $name", (one) => expectOneSentence(app, one));

test("what is understood once its user has gone elsewhere is answered on their return, and silences nobody before", async () => {
  const { phone, addFault, get } = app;
  const chat = openChat(app);
  await phone.setSpeechText("怎么煮面？");
  await addFault(speechPath, { delay: 1500 });
  await addFault("v1/chat", { stream: answer });
  for (const reach of [stages["the phone asks whether it may listen"]!, stages["recording"]!, stages["recognising"]!]) {
    await reach(chat);
  }
  chat.hide("tab");
  phone.speechSpeed = 0.4;
  get(Assistant).userAgent.speakText("照片里有一个杯子和一张桌子");
  await expect.poll(() => chat.texts().slice(-2)).toEqual(["怎么煮面？", answer.pieces.join("")]);
  expect(phone.spoken.at(-1)!.state).not.toBe("stopped");
  const before = phone.spoken.length;
  phone.speechSpeed = 20;
  chat.show();
  await expect.poll(() => phone.spoken.slice(before).map(({ text }) => text)).toEqual(["刚才的回答", ...answer.pieces]);
});
