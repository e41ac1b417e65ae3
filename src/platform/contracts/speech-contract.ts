import { expect } from "vitest";
import type { Contract, Step } from "./contract.ts";

const says = (text: string, utteranceId: string): Step => {
  return { call: "speak", args: { text, focus: false, utteranceId }, answers: 1 };
};
const hears = (name: string, utteranceId: string): Step => {
  return { hears: `speak.${name}`, with: { utteranceId } };
};
const long = "前方三十米，向左转，然后沿着溪桥大道直行两百米";

export const speechContract: Contract = {
  channel: "tts_plugin",
  cases: {
    "an utterance is told from its start to its end": [
      says("好", "a"),
      hears("onStart", "a"),
      hears("onComplete", "a"),
    ],
    "a new one takes the place of the last": [
      says(long, "b"),
      hears("onStart", "b"),
      says("好", "c"),
      hears("onCancel", "b"),
      hears("onStart", "c"),
      hears("onComplete", "c"),
    ],
    "one that is stopped ends once": [
      says(long, "d"),
      hears("onStart", "d"),
      { call: "stop", answers: 1 },
      hears("onCancel", "d"),
      { call: "stop", answers: 1 },
      says("好", "e"),
      hears("onStart", "e"),
      hears("onComplete", "e"),
    ],
    "settings are taken": [
      { call: "setLanguage", args: "zh-CN", answers: 1 },
      { call: "setSpeechRate", args: 0.7, answers: 1 },
      { call: "setPitch", args: 1, answers: 1 },
      { call: "setVolume", args: 1, answers: 1 },
      { call: "setSharedInstance", args: false, answers: 1 },
      { call: "setVoice", args: { name: "none", locale: "zh-CN" }, answers: 0 },
      { call: "getVoices", answers: expect.arrayContaining([expect.objectContaining({ locale: "zh-CN" })]) },
    ],
    "an engine that isn't installed is refused, and the last one goes on": [
      { call: "setEngine", args: "com.example.none", fails: "TTS_ENGINE_MISSING" },
      says("好", "f"),
      hears("onStart", "f"),
      hears("onComplete", "f"),
    ],
  },
};

export const speechEnginesContract: Contract = {
  channel: "com.kestrova.app/tts_engine",
  cases: {
    "engines have a name, a label, and one is the phone's own": [
      {
        call: "getEnginesWithLabels",
        answers: expect.arrayContaining([
          { name: expect.any(String) as string, label: expect.any(String) as string, isDefault: true },
        ]),
      },
    ],
  },
};
