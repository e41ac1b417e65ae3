import { useEffect } from "react";
import { useUi } from "../../../ui/pages/page-context.ts";

const patience = 6000;

/** Says once that the camera, which is started again and again by itself, has kept the user waiting for long. */
export function useLateCameraNotice(isWaiting: boolean) {
  const { announcer, platform } = useUi();
  useEffect(() => {
    if (!isWaiting) return;
    let isOver = false;
    const timer = setTimeout(async () => {
      // Without the permission the page asks for it.
      const status = await platform.permissions.status("camera").catch(() => "denied");
      if (!isOver && status === "granted") announcer.announce("相机还没有启动，正在继续尝试，请稍等");
    }, patience);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isWaiting, announcer, platform]);
}
