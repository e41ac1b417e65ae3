import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { Assistant } from "../../agents/assistant.ts";
import { Command } from "../../agents/commands/command.ts";
import { userSpeechKey } from "../../core/user/user-speech.ts";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { ReaderAgent } from "../../vision/reading/reader-agent.ts";
import { until } from "../test-app.ts";
import { expectNextTapReads, openTextPage, scanUntil, type TextPage } from "./test-text-page.ts";

let page: TextPage;
beforeAll(async () => {
  page = await openTextPage();
});
beforeEach(() => page.mend());
afterAll(() => page.close());

test.each([
  ["models that can't be had", "loading", { canLoad: false }],
  ["an engine that breaks at the first look", "looking", { isBroken: true }],
  ["an engine that breaks while it compares", "comparing", { isBroken: true }],
] as const)("%s: the user is told once, and the next tap reads", async (_, stage, fault) => {
  const { engine, pages, spoken, isAtRest, bloc } = page;
  const before = await scanUntil(stage, page);
  Object.assign(engine, fault);
  engine.letGo();
  await until(() => pages.top.name === "/network-error");
  expect(bloc.state.type).toBe("Error");
  // On a busy machine the wait may be long enough for a word of comfort.
  const told = () =>
    spoken()
      .slice(before)
      .filter((text) => text !== "请稍等");
  await until(() => told().length > 0);
  pages.back();
  await until(isAtRest);
  expect(told()).toEqual(["识别失败，请稍后再试"]);
  await expectNextTapReads(page);
});

test("a failure whose page was closed before its turn came isn't told any more", async () => {
  const { get, pages, spoken } = page;
  const speech = get(userSpeechKey);
  const before = spoken().length;
  void speech.speakText("前方是人民广场，左边有一家书店");
  const closed = pages.open(networkErrorRoute, "识别中断了，请重新开始");
  pages.back();
  await closed;
  void speech.speakText("已开始识别");
  await until(() => spoken().includes("已开始识别", before));
  expect(spoken().slice(before)).toEqual(["前方是人民广场，左边有一家书店", "已开始识别"]);
});

test("without a network nobody is led over a document that can't be read then", async () => {
  const { phone, get } = page;
  phone.setOnline(false);
  const told: string[] = [];
  const leave = get(ReaderAgent).registerReaderListener("/Doc", {
    onScanCompleted: () => told.push("ended"),
    onRecognitionStarted: () => told.push("reads"),
    onRecognitionEnded: () => {},
    onBlocksDetected: () => {},
    onError: ({ code }) => told.push(code),
  });
  await get(Assistant).dispatchToAgent(new Command({ agentId: "ReaderAgent", commandId: "/Doc" }));
  await expect.poll(() => told).toEqual(["NETWORK_NOT_CONNECTED", "ended"]);
  leave();
  phone.setOnline(true);
});
