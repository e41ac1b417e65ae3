import { translateKey } from "../../../core/language/translations.ts";
import type { JourneyVoice } from "./journey-voice.ts";

export const pleaseWait = () => translateKey("A00166");

/** In milliseconds. */
const longestSilence = 3000;

/** Tells somebody who waits that they do so with reason, until what they wait for has come. */
export class WaitingWords {
  private callOff = () => {};

  constructor(
    private readonly voice: Pick<JourneyVoice, "say">,
    /** Returns the way to call it off. */
    private readonly later: (milliseconds: number, act: () => void) => () => void,
  ) {}

  /** `wordsNow` is asked after each silence, with how often there were words before: none ends it, empty ones are a pause. */
  begin(wordsNow: (times: number) => string | undefined, pause = longestSilence) {
    this.end();
    const wait = (milliseconds: number, times: number) => {
      this.callOff = this.later(milliseconds, () => {
        if (wordsNow(times) === undefined) return;
        this.voice.say({
          topic: "waiting",
          category: "nav_instruction",
          priority: "normal",
          textNow: () => wordsNow(times) ?? "",
        });
        wait(pause, times + 1);
      });
    };
    wait(longestSilence, 0);
  }

  end() {
    this.callOff();
  }
}
