import { useEffect, useRef, useState } from "react";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import styles from "./leave-on-second-back.module.css";

const interval = 2000;
const text = "再按一次返回键退出";

/** The main screen never closes: back pressed twice leaves the app, and the first press says so. */
export function LeaveOnSecondBack() {
  const { platform, announcer } = useUi();
  const [lastPress, setLastPress] = useState<number>();
  const pressedAt = useRef<number>(undefined);
  useBack(() => {
    const now = Date.now();
    if (pressedAt.current !== undefined && now - pressedAt.current <= interval) {
      void platform.system.exit();
      return;
    }
    pressedAt.current = now;
    setLastPress(now);
    announcer.announce(text);
  });
  useEffect(() => {
    if (lastPress === undefined) return;
    const timer = setTimeout(() => setLastPress(undefined), interval);
    return () => clearTimeout(timer);
  }, [lastPress]);
  return lastPress === undefined ? null : (
    <p className={styles["note"]} aria-hidden="true">
      {text}
    </p>
  );
}
