import { useEffect, useRef, useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import type { PermissionStatus } from "../../platform/phone/permissions.ts";
import { useArrivalAnnouncement } from "../behaviours/use-arrival-announcement.ts";
import { useFocusRescue } from "../behaviours/use-focus-rescue.ts";
import { useIsShown } from "../behaviours/use-shown.ts";
import { useUi } from "../pages/page-context.ts";
import { PermissionPrompt } from "../pieces/permission-prompt.tsx";
import { ProgressRing } from "../pieces/progress-ring.tsx";
import styles from "./camera-permission-gate.module.css";

/** Stands in a camera screen while its camera is not running: it is about to start, or it may not. */
export function CameraPermissionGate({ action }: { /** What the camera is needed for. */ action: string }) {
  const { permissions } = useUi().platform;
  const isShown = useIsShown();
  const [status, setStatus] = useState<PermissionStatus>();
  useEffect(() => {
    // What was true when the page was left may have changed: whoever comes back must not read it.
    if (!isShown) return;
    let isWanted = true;
    const answered = (answer: PermissionStatus) => isWanted && setStatus(answer);
    permissions.status("camera").then(answered, () => answered("denied"));
    return () => {
      isWanted = false;
      setStatus(undefined);
    };
  }, [permissions, isShown]);
  const isRefused = status !== undefined && status !== "granted";
  const missing = { permission: "相机权限", action };
  const starting = useRef<HTMLFieldSetElement>(null);
  useFocusRescue(starting, isRefused || !isShown ? undefined : "starting", 1000);
  useArrivalAnnouncement(isRefused ? translateKey("A00211", missing) : undefined);
  return isRefused ? (
    <PermissionPrompt {...missing} types={["camera"]} />
  ) : (
    <fieldset ref={starting} aria-label="相机" className={styles["starting"]}>
      <ProgressRing label="相机正在启动" />
    </fieldset>
  );
}
