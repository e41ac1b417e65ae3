import { translateKey } from "../../core/language/translations.ts";
import type { UserSpeech } from "../../core/user/user-speech.ts";
import type { ScreenReader } from "../../platform/phone/screen-reader.ts";
import type { StackEntry, StackObserver } from "../pages/page-stack.ts";
import { networkErrorRoute } from "./network-error-route.ts";

/** Whoever opens the page that tells of a failure: a screen reader reads it, and without one the app says it. */
export function failureVoice(screenReader: ScreenReader, speech: () => UserSpeech): StackObserver {
  const open = new Set<number>();
  const forget = ({ id }: StackEntry) => void open.delete(id);
  return {
    didPush({ id, name, args }) {
      if (name !== networkErrorRoute.name || screenReader.isOn) return;
      open.add(id);
      // Whoever has gone on may have begun again, and would end that if they were now asked to begin.
      void speech().speakText((args as string | undefined) ?? translateKey("A00118"), false, () => open.has(id));
    },
    didPop: forget,
    didRemove: forget,
  };
}
