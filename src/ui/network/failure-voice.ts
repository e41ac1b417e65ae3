import { translateKey } from "../../core/language/translations.ts";
import type { UserSpeech } from "../../core/user/user-speech.ts";
import type { ScreenReader } from "../../platform/phone/screen-reader.ts";
import type { StackObserver } from "../pages/page-stack.ts";
import { networkErrorRoute } from "./network-error-route.ts";

/** Whoever opens the page that tells of a failure: a screen reader reads it, and without one the app says it. */
export function failureVoice(screenReader: ScreenReader, speech: () => UserSpeech): StackObserver {
  return {
    didPush({ name, args }) {
      if (name !== networkErrorRoute.name || screenReader.isOn) return;
      void speech().speakText((args as string | undefined) ?? translateKey("A00118"));
    },
    didPop: () => {},
    didRemove: () => {},
  };
}
