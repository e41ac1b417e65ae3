import { translateKey } from "../../core/language/translations.ts";
import { speechUtterance } from "./speech-utterance.ts";

/** Milliseconds between two of them. */
export const comfortInterval = 3000;

/** Of those that nobody could hear, as during a call, the last is enough. */
export const comfortUtterance = (word: string) =>
  speechUtterance(word, { channel: "comfort", channelBehavior: "replace" });

/** Says "please wait" again and again to who waits in silence since then, until the returned way to stop is taken. */
export function comfortWhileWaiting(
  speak: (text: string) => void,
  isNeeded = () => true,
  waitingSince = performance.now(),
  interval = comfortInterval,
) {
  let timer: ReturnType<typeof setTimeout>;
  const comfort = () => {
    timer = setTimeout(comfort, interval);
    if (isNeeded()) speak(translateKey("A00166"));
  };
  timer = setTimeout(comfort, interval - ((performance.now() - waitingSince) % interval));
  return () => clearTimeout(timer);
}
