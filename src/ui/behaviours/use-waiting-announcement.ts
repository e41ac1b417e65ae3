import { useEffect, useEffectEvent, useRef } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useUi } from "../pages/page-context.ts";
import { useArrivalAnnouncement } from "./use-arrival-announcement.ts";
import { useIsShown } from "./use-shown.ts";

const interval = 3000;
/** Who has waited so long was told what for. */
const longWait = 1000;

/** Says what is waited for, and gives a sign of life until it has come; then `end`, to those who were told to wait. */
export function useWaitingAnnouncement(text: string | undefined, end?: string) {
  const { announcer } = useUi();
  const isShown = useIsShown();
  const isWaiting = isShown && text !== undefined;
  const waitingSince = useRef<number>(undefined);
  const tellEnd = useEffectEvent(() => {
    const hasWaited = performance.now() - (waitingSince.current ?? Infinity) > longWait;
    waitingSince.current = undefined;
    if (hasWaited && isShown && end !== undefined) announcer.announce(end);
  });
  useArrivalAnnouncement(text);
  useEffect(() => {
    if (text === undefined) tellEnd();
    else waitingSince.current ??= performance.now();
  }, [text]);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(() => announcer.announce(translateKey("A00166")), interval);
    return () => clearInterval(timer);
  }, [announcer, isWaiting]);
}
