import { translateKey } from "../../core/language/translations.ts";

/** Milliseconds between two of them. */
const interval = 3000;

/** Says "please wait" again and again to who waits in silence, until the returned way to stop is taken. */
export function comfortWhileWaiting(speak: (text: string) => void, isNeeded = () => true) {
  const timer = setInterval(() => isNeeded() && speak(translateKey("A00166")), interval);
  return () => clearInterval(timer);
}
