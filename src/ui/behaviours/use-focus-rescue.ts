import { useEffect, type RefObject } from "react";
import { requestAccessibilityFocus } from "./use-accessibility-focus.ts";

/**
 * When a change takes away the control that had the focus, the screen reader goes on from `target`. `rest` is what the
 * page shows now; `undefined` while something is under way, for the target may not yet say what comes of it.
 * `patience`, in milliseconds, leaves the first word to whoever else leads the reader.
 */
export function useFocusRescue(target: RefObject<HTMLElement | null>, rest: string | undefined, patience = 30) {
  useEffect(() => {
    if (rest === undefined) return;
    // A control that has just gone or been disabled loses the focus with the next frame.
    const timer = setTimeout(() => {
      const focused = document.activeElement;
      if (!focused || focused === document.body) requestAccessibilityFocus(target.current);
    }, patience);
    return () => clearTimeout(timer);
  }, [rest, target, patience]);
}
