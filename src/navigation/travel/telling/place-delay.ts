import type { Shown } from "../../../core/shown.ts";
import { comfortWhileWaiting } from "../../../speech/output/comfort-words.ts";
import type { NavigationTtsHelper } from "../../cues/navigation-tts-helper.ts";
import { unknownPlace, waitingForPlace } from "../../places/place-text.ts";

/** Whoever has heard nothing for so long doesn't know that the phone still looks for them. */
const longestSilence = 6000;
/** A question for the place has an answer by then, if only that there is none. */
const longestAnswer = 10_000;

type PlaceDelayOptions = {
  readonly voice: Pick<NavigationTtsHelper, "speakNavigationText">;
  readonly shown: Shown;
  /** Nobody speaks to the phone. */
  readonly isQuiet: () => boolean;
  readonly isPlaceKnown: () => boolean;
  /** Why it isn't known, in words; empty while it may still come. */
  readonly reason: () => string;
};

/** While nobody knows where the user is, they hear that, and why, instead of nothing. */
export class PlaceDelay {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private endComfort = () => {};
  /** The user was asked to wait, and is owed the end of it. */
  private isOwed = false;
  /** The reason that they know. */
  private told = "";

  constructor(private readonly options: PlaceDelayOptions) {}

  /** From now on the place is looked for. */
  begin() {
    this.told = "";
    this.goOn();
  }

  /** The user listens again. What they have heard they know. */
  goOn() {
    this.end();
    this.timer = setTimeout(() => {
      const reason = this.options.reason();
      if (reason === "" || reason !== this.told) this.tell();
    }, longestSilence);
  }

  /** The user asks for the place. */
  ask() {
    this.end();
    this.tell();
    if (!this.isOwed) return;
    const { isPlaceKnown } = this.options;
    this.endComfort = comfortWhileWaiting(
      (text) => this.say(text),
      () => !isPlaceKnown(),
    );
    this.timer = setTimeout(() => {
      this.end();
      if (!isPlaceKnown()) this.say(unknownPlace);
    }, longestAnswer);
  }

  /** It is known now. Answers whether the user was asked to wait for it. */
  placeCame() {
    const { isOwed } = this;
    this.end();
    this.told = "";
    return isOwed;
  }

  /** There may be a reason now. One that stops everything is news for all, another one only for those who wait. */
  reasonChanged(isForAll: boolean) {
    const reason = this.options.reason();
    if (reason === "" || reason === this.told || (!isForAll && !this.isOwed)) return;
    this.end();
    this.tell();
  }

  end() {
    clearTimeout(this.timer);
    this.endComfort();
    this.isOwed = false;
  }

  private tell() {
    const { isPlaceKnown, reason } = this.options;
    if (isPlaceKnown()) return;
    const why = reason();
    if (!this.say(why || waitingForPlace)) return;
    this.isOwed = why === "";
    this.told = why;
  }

  private say(text: string) {
    const { voice, shown, isQuiet } = this.options;
    const isHeard = shown.isShown && isQuiet();
    if (isHeard) void voice.speakNavigationText(text);
    return isHeard;
  }
}
