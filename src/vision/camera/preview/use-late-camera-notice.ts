import { useEffect, useRef } from "react";
import { useUi } from "../../../ui/pages/page-context.ts";

const patience = 6000;

/**
 * Says once that the camera, which is started again and again by itself, has kept the user waiting for long, and then when
 * the wait is over.
 */
export function useLateCameraNotice(isVisible: boolean, isReady: boolean) {
  const { announcer, platform } = useUi();
  const isWaiting = isVisible && !isReady;
  const isTold = useRef(false);
  useEffect(() => {
    if (!isWaiting) return;
    let isOver = false;
    const timer = setTimeout(async () => {
      // Without the permission the page asks for it.
      const status = await platform.permissions.status("camera").catch(() => "denied");
      if (isOver || status !== "granted") return;
      isTold.current = true;
      announcer.announce("相机还没有启动，正在继续尝试，请稍等");
    }, patience);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isWaiting, announcer, platform]);
  useEffect(() => {
    if (isWaiting) return;
    // Whoever has gone elsewhere meanwhile no longer waits.
    if (isVisible && isTold.current) announcer.announce("相机已启动");
    isTold.current = false;
  }, [isWaiting, isVisible, announcer]);
}
