import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import type { SpeechOutcome } from "./device-speech-synthesizer.ts";
import { speechUtterance, type ChannelBehavior, type SpeechUtterance, type TtsPriority } from "./speech-utterance.ts";
import { createTestSpeech } from "./test-speech.ts";

type Speech = Awaited<ReturnType<typeof createTestSpeech>>;
let speech: Speech;
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);
const spoken = () => speech.phone.spoken.map(({ text, state }) => `${text.slice(0, 8)} ${state}`);

beforeEach(async () => {
  speech = await createTestSpeech();
  await speech.manager.initialize();
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

function speaker() {
  const synthesizer = speech.manager.createSynthesizer();
  const ends: Record<string, SpeechOutcome> = {};
  const say = (text: string, fields: Partial<SpeechUtterance> = {}) =>
    synthesizer.enqueuePlayItem(speechUtterance(text, fields), (_, outcome) => void (ends[text] = outcome));
  return { synthesizer, ends, say };
}

test("an urgent sentence comes at once into a long text, which goes on where it was", async () => {
  const [reader, guide] = [speaker(), speaker()];
  const page = "甲乙丙丁戊"
    .split("")
    .map((name) => `${name.repeat(49)}。`)
    .join("");
  reader.say(page);
  await seconds(14);
  guide.say("前方五十米左转", { priority: "high" });
  await seconds(0.7);
  expect(speech.phone.spoken.at(-1)).toEqual({ text: "前方五十米左转", state: "speaking" });
  await seconds(60);
  expect(spoken().map((line) => line[0])).toEqual("甲乙前乙丙丁戊".split(""));
  expect([guide.ends, reader.ends]).toEqual([{ 前方五十米左转: "heard" }, { [page]: "heard" }]);
});

test("what changes with each step is made when its turn has come, and anew after it was cut off", async () => {
  const [reader, guide] = [speaker(), speaker()];
  let metres = 30;
  const textNow = () => (metres > 0 ? `前方${metres}米，向右转弯` : "");
  reader.say("一把椅子");
  guide.say(textNow(), { textNow });
  metres = 27;
  await seconds(2);
  speech.coordinator.notifyRecordingStarted();
  metres = 20;
  await seconds(5);
  speech.coordinator.notifyRecordingEnded();
  await seconds(5);
  guide.say(textNow(), { textNow });
  guide.say("前方有路口", { textNow: () => "" });
  await seconds(5);
  expect(spoken()).toEqual(["一把椅子 done", "前方27米，向右 stopped", "前方20米，向右 done", "前方20米，向右 done"]);
  expect(guide.ends).toEqual({
    "前方30米，向右转弯": "heard",
    "前方20米，向右转弯": "heard",
    前方有路口: "neverBegun",
  });
});

test("a warning comes at once, also into what is urgent itself; the next one waits for it", async () => {
  const [guide, lamps] = [speaker(), speaker()];
  guide.say("您已到达目的地，阳光花园", { priority: "critical" });
  await seconds(0.3);
  for (const text of ["已开始识别", "红灯"]) lamps.say(text, { priority: "critical", isWarning: true });
  await seconds(15);
  expect(spoken()).toEqual(["您已到达目的地， stopped", "已开始识别 done", "红灯 done", "您已到达目的地， done"]);
});

test("others' silence only delays what is urgent; its owner ends it for good", async () => {
  const [page, guide] = [speaker(), speaker()];
  guide.say("左转", { priority: "critical" });
  page.say("一把椅子");
  await seconds(0.2);
  void page.synthesizer.stopAll();
  await seconds(0.1);
  expect(page.ends).toEqual({ 一把椅子: "neverBegun" });
  await seconds(5);
  expect(spoken()).toEqual(["左转 stopped", "左转 done"]);
  guide.say("右转", { priority: "critical" });
  await seconds(0.2);
  void guide.synthesizer.stopAndClearQueue();
  await seconds(5);
  expect(guide.ends).toEqual({ 左转: "heard", 右转: "cutOff" });
});

test("nothing is said into a recording or a call, and afterwards no old news", async () => {
  const { ends, say } = speaker();
  const quiet: [() => void, () => void][] = [
    [() => speech.coordinator.notifyRecordingStarted(), () => speech.coordinator.notifyRecordingEnded()],
    [() => speech.phone.interruptAudio(true), () => speech.phone.interruptAudio(false)],
    // Some phones never tell the end of a call: the user comes back to the app.
    [() => speech.phone.interruptAudio(true), () => (speech.phone.toBackground(), speech.phone.toForeground())],
  ];
  for (const [begin, end] of quiet) {
    speech.phone.spoken.length = 0;
    say("沿路前行90米", { channel: "nav" });
    await seconds(0.5);
    begin();
    await seconds(0.2);
    for (const metres of [80, 70]) say(`沿路前行${metres}米`, { channel: "nav" });
    say("现在左转", { channel: "turn", priority: "critical" });
    await seconds(10);
    expect(spoken()).toEqual(["沿路前行90米 stopped"]);
    end();
    await seconds(10);
    expect(spoken().slice(1)).toEqual(["现在左转 done", "沿路前行70米 done"]);
    expect(ends).toMatchObject({ 沿路前行90米: "cutOff", 沿路前行80米: "neverBegun" });
  }
});

const seeds = Number(import.meta.env["VITE_STORMS"] ?? 4);

describe.each(Array.from({ length: seeds }, (_, seed) => seed + 1))("storm %i", (seed) => {
  test("each sentence ends once, and none is heard after its owner's stop", async () => {
    const roll = randomFrom(seed);
    const choose = <T>(items: readonly T[]) => items[Math.floor(roll() * items.length)]!;
    const { phone, manager, coordinator } = speech;
    const owners = Array.from({ length: 4 }, () => manager.createSynthesizer());
    const ends = new Map<string, number>();
    const stopped = new Set<string>();
    const open = new Map<string, (typeof owners)[number]>();
    for (let count = 0; count < 400; count++) {
      const owner = choose(owners);
      const text = `第${count}句${"很长。".repeat(roll() < 0.1 ? 60 : 1)}`;
      const fields = {
        priority: choose<TtsPriority>(["low", "normal", "normal", "high", "critical"]),
        channelBehavior: choose<ChannelBehavior>(["queue", "replace", "interrupt"]),
        ...(roll() < 0.6 && { channel: choose(["a", "b", "c"]) }),
      };
      ends.set(text, 0);
      open.set(text, owner);
      owner.enqueuePlayItem(speechUtterance(text, fields), () => {
        ends.set(text, ends.get(text)! + 1);
        open.delete(text);
      });
      if (roll() < 0.05) {
        const silenced = choose(owners);
        for (const [queued, its] of open) if (its === silenced) stopped.add(queued);
        void silenced.stopAndClearQueue();
        const before = phone.spoken.length;
        await seconds(0.15);
        for (const { text: said } of phone.spoken.slice(before)) {
          for (const gone of stopped) expect(said.startsWith(gone.slice(0, 8)) && gone.startsWith(said)).toBe(false);
        }
      }
      if (roll() < 0.03) void choose(owners).stopAll();
      if (roll() < 0.03) phone.speechEngine = choose(["works", "works", "refuses", "fails", "silent"]);
      if (roll() < 0.02) phone.interruptAudio(roll() < 0.5);
      if (roll() < 0.04) coordinator[roll() < 0.4 ? "notifyRecordingStarted" : "notifyRecordingEnded"]();
      await seconds(roll() * 2);
    }
    phone.speechEngine = "works";
    phone.interruptAudio(false);
    coordinator.notifyRecordingEnded();
    await seconds(900);
    expect([...ends].filter(([, count]) => count !== 1)).toEqual([]);
  });
});
