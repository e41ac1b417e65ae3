import { useEffect, useState } from "react";
import { translateKey } from "../../core/language/translations.ts";
import type { PermissionStatus } from "../../platform/permissions.ts";
import { useArrivalAnnouncement } from "../behaviours/use-arrival-announcement.ts";
import { usePageVisibility } from "../behaviours/use-page-visibility.ts";
import { useUi } from "../pages/page-context.ts";
import { PermissionPrompt } from "../pieces/permission-prompt.tsx";
import { ProgressRing } from "../pieces/progress-ring.tsx";
import { useTabShown } from "../tabs/tab-shown.ts";

/** Stands in a camera screen while its camera is not running: it is about to start, or it may not. */
export function CameraPermissionGate({ action }: { /** What the camera is needed for. */ action: string }) {
  const { permissions, system } = useUi().platform;
  const isTabShown = useTabShown();
  const [answer, setAnswer] = useState<{ status: PermissionStatus; isTabShown: boolean }>();
  // What was true when the tab was left may have changed: whoever comes back must not read it.
  const status = answer?.isTabShown === isTabShown ? answer.status : undefined;
  /** Goes up when the person may have been asked meanwhile. */
  const [returns, setReturns] = useState(0);
  usePageVisibility({ didPopNext: () => setReturns((count) => count + 1) });
  useEffect(
    () => system.onLifecycleChange((state) => state === "resumed" && setReturns((count) => count + 1)),
    [system],
  );
  useEffect(() => {
    let isShown = true;
    permissions
      .status("camera")
      .catch(() => "denied" as const)
      .then((now) => isShown && setAnswer({ status: now, isTabShown }), reportError);
    return () => void (isShown = false);
  }, [permissions, returns, isTabShown]);
  const isRefused = status !== undefined && status !== "granted";
  const missing = { permission: "相关权限", action };
  useArrivalAnnouncement(isRefused && isTabShown ? translateKey("A00211", missing) : undefined, returns);
  return isRefused ? <PermissionPrompt {...missing} /> : <ProgressRing label="相机正在启动" />;
}
