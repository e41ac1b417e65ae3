import { useEffect, useEffectEvent } from "react";
import { usePage, useUi } from "../pages/page-context.ts";
import { useIsShown } from "./use-shown.ts";

/** A screen reader first says what it has landed on, over whatever is announced in the same moment. */
const landing = 800;

/**
 * Says a text that stands on the page, after what the screen reader reads there by itself: as soon as there is one, and again
 * whenever the user comes back to it.
 */
export function useArrivalAnnouncement(text: string | undefined, onTold = () => {}) {
  const { announcer, pages } = useUi();
  const { id, phase } = usePage();
  const isShown = useIsShown();
  const tell = useEffectEvent((arrival: string) => {
    if (pages.top.id !== id) return;
    announcer.announce(arrival);
    onTold();
  });
  useEffect(() => {
    if (text === undefined || phase !== "standing" || !isShown) return;
    const timer = setTimeout(() => tell(text), landing);
    return () => clearTimeout(timer);
  }, [phase, text, isShown]);
}
