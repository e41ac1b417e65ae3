import { useEffect, type RefObject } from "react";
import { print } from "../../core/print.ts";
import type { AccessibilityServiceHelper } from "../../core/screen-reader/accessibility-service-helper.ts";
import { requestAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import { useUi } from "../../ui/pages/page-context.ts";

const delays = [16, 300, 600];

const isFocusNowhere = () => !document.activeElement || document.activeElement === document.body;

/**
 * When the app comes back from the background, the screen reader begins at the top of the page. Some readers lose that focus
 * again: then it is set anew, but not once the user has moved on.
 */
export function useTopFocusAfterReturn(title: RefObject<HTMLElement | null>, reader: AccessibilityServiceHelper) {
  const { app } = useUi();
  const shown = useShown();
  useEffect(() => {
    let timers: ReturnType<typeof setTimeout>[] = [];
    const stop = () => {
      for (const timer of timers) clearTimeout(timer);
    };
    const focus = (attempt: number) => {
      if (!shown.isShown || (attempt > 0 && !isFocusNowhere())) return;
      print(`TravelScreen: 第${attempt + 1}次尝试重置焦点`);
      void reader.focusTopElement();
      requestAccessibilityFocus(title.current);
    };
    const leave = app.onChange((isInFront) => {
      stop();
      if (!isInFront || !shown.isShown) return;
      print("TravelScreen: app 从后台恢复，准备重置焦点");
      timers = delays.map((delay, attempt) => setTimeout(() => focus(attempt), delay));
    });
    return () => {
      stop();
      leave();
    };
  }, [app, shown, reader, title]);
}
