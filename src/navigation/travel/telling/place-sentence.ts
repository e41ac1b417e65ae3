import type { Shown } from "../../../core/shown.ts";
import type { UserSpeech } from "../../../core/user/user-speech.ts";
import type { ScreenReader } from "../../../platform/phone/screen-reader.ts";
import { distanceTo } from "../../../positioning/distance-and-bearing.ts";
import { addressReach, pointOf } from "../../../positioning/known-address.ts";
import type { LocationData } from "../../../positioning/map-sdk/location-data.ts";
import type { NavigationTtsHelper } from "../../cues/navigation-tts-helper.ts";
import { placeTextOf } from "../../places/place-text.ts";

/** A screen reader first says what it has landed on. */
const landing = 2000;
/** After a voice that didn't begin to speak. */
const pause = 5000;

type PlaceSentenceOptions = {
  readonly voice: Pick<NavigationTtsHelper, "speakNavigationText" | "announceCurrentLocation" | "stopNavigationSpeech">;
  /** What waits there to be told first, such as where a link has led. */
  readonly speech: Pick<UserSpeech, "speakText" | "openings">;
  readonly shown: Shown;
  readonly screenReader: ScreenReader;
  /** Nobody speaks to the phone. */
  readonly isQuiet: () => boolean;
  /** Where the user is now, if the address is known. */
  readonly place: () => LocationData | undefined;
};

/**
 * Says where the user is: once when they come, again when they come back to the page somewhere else, and whenever they ask.
 * It waits for the place, for the page to be shown and for silence, and counts as said when it has been heard.
 */
export class PlaceSentence {
  private wish: "arrival" | "answer" | undefined = "arrival";
  private said: LocationData | undefined;
  private hasReturned = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isSpeaking = false;
  private notBefore = 0;

  constructor(private readonly options: PlaceSentenceOptions) {}

  /** Something has changed that it may have waited for. */
  consider() {
    const { place, screenReader } = this.options;
    if (!this.mayBegin()) return;
    if (this.hasReturned && this.said) {
      const isElsewhere = distanceTo(pointOf(this.said), pointOf(place()!)) > addressReach;
      if (isElsewhere) this.wish ??= "arrival";
    }
    this.hasReturned = false;
    if (!this.wish) return;
    if (!screenReader.isOn || this.wish === "answer") return this.speak();
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      if (this.wish && this.mayBegin()) this.speak();
    }, landing);
  }

  /** The user asks. The answer comes as soon as it is known. */
  ask() {
    this.wish = "answer";
    this.notBefore = 0;
    this.consider();
  }

  /** The user was asked to wait for it. */
  owe() {
    this.wish ??= "arrival";
  }

  /** The user hears from somebody else that they are here, and needn't hear it twice. */
  toldByOthers(place: LocationData) {
    this.stopWaiting();
    this.wish = undefined;
    this.said = place;
    if (this.isSpeaking) void this.options.voice.stopNavigationSpeech();
  }

  /** The page was left: nothing goes on behind it. */
  leave() {
    this.stopWaiting();
    this.hasReturned = true;
    // Whoever has left has had enough of an answer, but may not know yet where they are.
    if (this.wish === "answer") this.wish = this.said ? undefined : "arrival";
    if (this.isSpeaking) void this.options.voice.stopNavigationSpeech();
  }

  stopWaiting() {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private mayBegin() {
    const { shown, isQuiet, place } = this.options;
    return shown.isShown && isQuiet() && !this.isSpeaking && Date.now() >= this.notBefore && place() !== undefined;
  }

  private speak() {
    const { voice, speech, shown, place } = this.options;
    const location = place()!;
    const { wish } = this;
    this.stopWaiting();
    this.wish = undefined;
    this.isSpeaking = true;
    this.said = location;
    const ended: Parameters<NavigationTtsHelper["speakInstructionText"]>[1] = (_, outcome) => {
      this.isSpeaking = false;
      // Cut off on this page, it was the user who wanted silence.
      const isSaid = outcome === "heard" || (outcome === "cutOff" && shown.isShown);
      if (!isSaid) {
        this.wish ??= shown.isShown ? wish : "arrival";
        this.notBefore = shown.isShown ? Date.now() + pause : 0;
      }
      this.consider();
    };
    for (const take of speech.openings ?? []) {
      const opening = take();
      if (opening) void speech.speakText(opening, true);
    }
    const text = placeTextOf(location);
    if (wish === "answer") void voice.announceCurrentLocation(text, location.accuracy, ended);
    // Doesn't take the place of an answer that still waits for its turn.
    else void voice.speakNavigationText(`当前位于${text}附近`, "nav_instruction", "low", ended);
  }
}
