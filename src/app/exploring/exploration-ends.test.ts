import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { until, wait } from "../test-app.ts";
import { door, expectRest, nothingNew, openExplorePages, type ExplorePages } from "./test-explore-pages.ts";

let app: ExplorePages;
beforeAll(async () => {
  app = await openExplorePages();
});
beforeEach(() => app.getReady());
afterAll(() => app.close());

type Cut = {
  /** Before the exploration begins. */
  prepare?: (pages: ExplorePages) => unknown;
  cut?: (pages: ExplorePages) => unknown;
  isOffline?: boolean;
  says: RegExp;
};
const cuts: Record<string, Cut> = {
  "no network at the start": { isOffline: true, says: /^没有网络连接/ },
  "three failed answers in a row": {
    prepare: ({ addFault }) => addFault("v1/image", { status: 500, times: 3 }),
    says: /^网络响应超时/,
  },
  "three answers without a word": {
    prepare: ({ answerWith }) => answerWith({ empty: true }, 3),
    says: /^网络响应超时/,
  },
  "too many requests, told in place of a stream": {
    prepare: ({ addFault }) => addFault("v1/image", { status: 200, body: { code: 2004010, message: "" } }),
    says: /^请求过于频繁/,
  },
  "too many requests": {
    prepare: ({ addFault }) => addFault("v1/image", { status: 429, body: { code: 2004010, message: "" } }),
    says: /频繁|太多|稍后/,
  },
  "the app in the background": {
    prepare: ({ answerWith }) => answerWith({ pieces: [door] }),
    cut: async ({ phone }) => {
      await until(() => phone.spoken.some(({ text, state }) => text === door && state === "done"));
      phone.toBackground();
    },
    says: /^应用已切到后台，探索已结束$/,
  },
  "a call": {
    prepare: ({ answerWith }) => answerWith({ pieces: [door] }),
    cut: async ({ phone }) => {
      await until(() => phone.spoken.some(({ text, state }) => text === door && state === "done"));
      phone.interruptAudio(true);
      await wait(300);
      phone.interruptAudio(false);
    },
    says: /^探索已结束$/,
  },
  "the time is over": {
    prepare: ({ phone, explorer, answerWith }) => {
      explorer.longestExploration = 3000;
      phone.speechSpeed = 0.5;
      return answerWith({ pieces: [door] });
    },
    says: /^时间已满十分钟，探索已结束$/,
  },
  "another page is chosen": {
    cut: async ({ auto }) => {
      await wait(500);
      auto.shown.set(false);
    },
    says: /^探索已结束$/,
  },
};

test.each(Object.entries(cuts))(
  "%s: idle, free, and the user has heard why, once",
  async (_, { prepare, cut, isOffline, says }) => {
    const { auto, phone, spoken, answerWith } = app;
    const { pages } = auto;
    await prepare?.(app);
    await answerWith(nothingNew, 1000);
    phone.setOnline(!isOffline);
    auto.tap();
    await cut?.(app);
    await until(() => phone.spoken.some(({ text, state }) => says.test(text) && state === "done"));
    await until(() => {
      if (pages.top.name !== "/main") pages.back();
      return auto.bloc.state.type === "Idle";
    });
    phone.setOnline(true);
    await expectRest(app);
    expect(spoken().filter((text) => !["已开始探索", "请稍等", door].includes(text))).toEqual([
      expect.stringMatching(says),
    ]);
    expect(phone.spoken.filter(({ text }) => text === door).every(({ state }) => state === "done")).toBe(true);
  },
);
