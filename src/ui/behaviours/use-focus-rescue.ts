import { useEffect, type RefObject } from "react";
import { requestAccessibilityFocus } from "./use-accessibility-focus.ts";

/** When a change takes away the control that had the focus, the screen reader goes on from `target`. */
export function useFocusRescue(target: RefObject<HTMLElement | null>, change: unknown) {
  useEffect(() => {
    // A control that has just gone or been disabled loses the focus with the next frame.
    const frame = requestAnimationFrame(() => {
      const focused = document.activeElement;
      if (!focused || focused === document.body) requestAccessibilityFocus(target.current);
    });
    return () => cancelAnimationFrame(frame);
  }, [change, target]);
}
