import { useEffect } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useUi } from "../pages/page-context.ts";
import { useArrivalAnnouncement } from "./use-arrival-announcement.ts";
import { useIsShown } from "./use-shown.ts";

const interval = 3000;

/** Says what is waited for, and gives a sign of life until it has come. */
export function useWaitingAnnouncement(text: string | undefined) {
  const { announcer } = useUi();
  const isWaiting = useIsShown() && text !== undefined;
  useArrivalAnnouncement(text);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(() => announcer.announce(translateKey("A00166")), interval);
    return () => clearInterval(timer);
  }, [announcer, isWaiting]);
}
