import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { useUi } from "../../ui/pages/page-context.ts";

/** For presses that change only what is seen: the hand feels that they have worked. */
export function useTapFeedback() {
  const { channels } = useUi().platform;
  return () => void new VibrateService(channels).lightImpactFeedback();
}
