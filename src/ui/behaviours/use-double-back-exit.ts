import { useRef } from "react";
import { useUi } from "../pages/page-context.ts";
import { showSnackBar } from "../pieces/snack-bar.ts";
import { useBack } from "./use-back.ts";

const interval = 2000;

/** On a page that back doesn't close: the first press says so, a second one soon after leaves the app. */
export function useDoubleBackExit() {
  const { announcer, platform } = useUi();
  const lastPress = useRef(-Infinity);
  useBack(() => {
    const now = performance.now();
    if (now - lastPress.current <= interval) return void platform.system.exit();
    lastPress.current = now;
    showSnackBar(announcer, "再按一次返回键退出", { duration: interval });
  });
}
