import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { diceFrom } from "../../platform/numbers/test-random.ts";
import { until, wait } from "../test-app.ts";
import { door, expectRest, openExplorePages, type ExplorePages } from "./test-explore-pages.ts";

let app: ExplorePages;
beforeAll(async () => {
  app = await openExplorePages();
});
beforeEach(() => app.getReady());
afterAll(() => app.close());

test("however touches follow each other, one exploration runs at most, and nothing is left of the last", async () => {
  const { auto, phone, explorer, answerWith, listenersOfFrames } = app;
  const next = diceFrom(21);
  for (let one = 0; one < 60; one++) {
    await answerWith({ silenceBefore: next(400), pause: next(100), pieces: ["前面", "是一扇门。"] });
  }
  const glance = () => {
    phone.toBackground();
    phone.toForeground();
  };
  const hide = () => auto.shown.set(false);
  const show = () => auto.shown.set(true);
  const back = () => auto.bloc.add({ type: "BackPressed" });
  const { tap, press, letGo } = auto;
  const touches = [tap, tap, tap, tap, press, () => letGo(), () => letGo(true), hide, show, show, show, back];
  for (let step = 1; step <= 120; step++) {
    if (step % 40 === 0) glance();
    else touches[next(touches.length)]!();
    await wait(next(4) === 0 ? next(2500) : next(20));
    expect(listenersOfFrames()).toBeLessThanOrEqual(1);
    expect(explorer.tasks.size).toBeLessThanOrEqual(1);
    if (auto.pages.top.name !== "/main") auto.pages.back();
  }
  auto.letGo(true);
  show();
  await until(() => ["Idle", "Exploring"].includes(auto.bloc.state.type));
  if (auto.bloc.state.type === "Idle") tap();
  // On a busy machine no touch may have left it time for that before.
  await until(() => phone.spoken.some(({ text }) => text === door));
  phone.spoken.length = 0;
  tap();
  await until(() => phone.spoken.some(({ text, state }) => text === "探索已结束" && state === "done"));
  await until(() => explorer.tasks.size === 0 && !phone.isMicrophoneOn);
  await expectRest(app);
});
