import { useEffect } from "react";
import { usePage, useUi } from "../pages/page-context.ts";

/** A screen reader first says what it has landed on, over whatever is announced in the same moment. */
const landing = 800;

/**
 * Says a text that stands on the page, after what the screen reader reads there by itself: as soon as there is one, and
 * again with each new `arrival`. Nothing is said of a page that lies under another.
 */
export function useArrivalAnnouncement(text: string | undefined, arrival = 0) {
  const { announcer, pages } = useUi();
  const { id, phase } = usePage();
  useEffect(() => {
    if (text === undefined || phase !== "standing") return;
    const timer = setTimeout(() => pages.top.id === id && announcer.announce(text), landing);
    return () => clearTimeout(timer);
  }, [announcer, pages, id, phase, text, arrival]);
}
