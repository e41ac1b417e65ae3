import { useEffect, useEffectEvent, useRef } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useUi } from "../pages/page-context.ts";
import { useArrivalAnnouncement } from "./use-arrival-announcement.ts";
import { useIsShown } from "./use-shown.ts";

const interval = 3000;

/** Says what is waited for, and gives a sign of life until it has come; then `end`, to those who were told to wait. */
export function useWaitingAnnouncement(text: string | undefined, end?: string) {
  const { announcer } = useUi();
  const isShown = useIsShown();
  const isWaiting = isShown && text !== undefined;
  const isTold = useRef(false);
  useArrivalAnnouncement(text, () => (isTold.current = true));
  const tellEnd = useEffectEvent(() => {
    if (isTold.current && isShown && end !== undefined) announcer.announce(end);
    isTold.current = false;
  });
  useEffect(() => {
    if (text === undefined) tellEnd();
  }, [text]);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(() => announcer.announce(translateKey("A00166")), interval);
    return () => clearInterval(timer);
  }, [announcer, isWaiting]);
}
