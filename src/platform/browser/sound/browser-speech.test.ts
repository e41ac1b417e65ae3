/*
 * Runs BrowserSpeech against a fake speechSynthesis whose behaviour each case chooses as a
 * function, the treatment. say() installs the fake, lets fake time pass and collects the reports,
 * with a failure reduced to its message. The cases then check that an utterance has one end
 * however the browser behaves, and the last tests how long texts are cut.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BrowserSpeech, splitForSpeaking } from "./browser-speech.ts";
import type { SpeechReport } from "./speech-engine-channel.ts";

/** A browser's speech that behaves as badly as it is told to. */
class Synthesis {
  speaking = false;
  pending = false;
  texts: string[] = [];
  constructor(private readonly treat: (utterance: SpeechSynthesisUtterance, synthesis: Synthesis) => void) {}
  getVoices = () => [];
  resume() {}
  /**
   * Fires no event, so a treatment can use it to fall silent without an end.
   */
  cancel() {
    this.speaking = false;
  }
  speak(utterance: SpeechSynthesisUtterance) {
    // Noted even when the treatment does nothing, so the texts show every attempt and piece.
    this.texts.push(utterance.text);
    // The events come later than the call, as in a browser.
    setTimeout(() => this.treat(utterance, this), 10);
  }
}

type Treatment = ConstructorParameters<typeof Synthesis>[0];
const begin: Treatment = (utterance, synthesis) => {
  synthesis.speaking = true;
  utterance.onstart?.(new Event("start") as SpeechSynthesisEvent);
};
const end: Treatment = (utterance, synthesis) => {
  synthesis.speaking = false;
  utterance.onend?.(new Event("end") as SpeechSynthesisEvent);
};
const fail =
  (error: SpeechSynthesisErrorCode): Treatment =>
  (utterance) =>
    utterance.onerror?.(Object.assign(new Event("error"), { error }) as unknown as SpeechSynthesisErrorEvent);
const speak: Treatment = (utterance, synthesis) => {
  begin(utterance, synthesis);
  setTimeout(() => end(utterance, synthesis), 500);
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function say(text: string, treat: Treatment, duringIt = (_stop: () => void) => {}) {
  const synthesis = new Synthesis(treat);
  vi.stubGlobal("speechSynthesis", synthesis);
  const reports: SpeechReport[] = [];
  const settings = { locale: "zh-CN", voice: "", rate: 0.5, pitch: 1, volume: 1 };
  const stop = new BrowserSpeech().say(text, settings, (report) => reports.push(report));
  // By 100 ms speech has begun, at 10 ms, but a piece from speak ends only at 510 ms: duringIt
  // meets it in the middle.
  await vi.advanceTimersByTimeAsync(100);
  duringIt(stop);
  // A minute leaves room for waiting in vain on a silent browser and for all pieces of a long
  // text.
  await vi.advanceTimersByTimeAsync(60_000);
  return { reports: reports.map((report) => (report.type === "failed" ? report.message : report.type)), synthesis };
}

/**
 * Each case makes its treatment afresh, so that a counter inside it starts at zero.
 */
const cases: [name: string, treat: () => Treatment, reports: string[]][] = [
  ["speaks", () => speak, ["started", "done"]],
  [
    "loses the end",
    () => (utterance, synthesis) => {
      begin(utterance, synthesis);
      // The flag goes down but onend is never called: the end has to be noticed without its event.
      setTimeout(() => synthesis.cancel(), 500);
    },
    ["started", "done"],
  ],
  ["falls silent and says that it speaks", () => begin, ["started", "done"]],
  ["never starts", () => () => {}, ["speech error: no start"]],
  [
    "swallows the first attempt",
    () => {
      let attempts = 0;
      return (utterance, synthesis) => {
        if (++attempts > 1) speak(utterance, synthesis);
      };
    },
    ["started", "done"],
  ],
  [
    "was not touched yet",
    () => fail("not-allowed"),
    ["speech error: not-allowed (the browser speaks only after the first touch)"],
  ],
  ["is cancelled from outside", () => fail("canceled"), ["cancelled"]],
];

test.each(cases)("one end is reported by a browser that %s", async (_, treat, expected) => {
  expect((await say("你好", treat())).reports).toEqual(expected);
});

test("a long text is spoken in pieces to its end, and a stop ends it without a report", async () => {
  const text = "这是一句不太长的话。".repeat(20);
  const { reports, synthesis } = await say(text, speak);
  expect(synthesis.texts.join("")).toBe(text);
  // The text has 200 characters, so it takes at least four pieces, yet only one done may be
  // reported.
  expect(Math.max(...synthesis.texts.map(({ length }) => length))).toBeLessThanOrEqual(50);
  expect([reports[0], reports.at(-1), reports.filter((report) => report === "done")]).toEqual([
    "started",
    "done",
    ["done"],
  ]);
  // The stop comes during the first piece: no second one may be handed over, and no done follows.
  const stopped = await say(text, speak, (stop) => stop());
  expect([stopped.reports, stopped.synthesis.texts.length]).toEqual([["started"], 1]);
});

test("texts are cut where a speaker breathes, and never inside a character", () => {
  // Six characters would reach into the second phrase, so the cut goes back to the full stop after
  // the fourth.
  expect(splitForSpeaking("一二三。四五六七，八九十", 6)).toEqual(["一二三。", "四五六七，", "八九十"]);
  // The emoji takes two UTF-16 units, the fourth and fifth. A cut after four would split it, so
  // the first piece ends after three.
  expect(splitForSpeaking("一二三😀四", 4)).toEqual(["一二三", "😀四"]);
});
