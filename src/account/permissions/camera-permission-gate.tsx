import { useEffect, useState } from "react";
import type { PermissionStatus } from "../../platform/permissions.ts";
import { usePageVisibility } from "../../ui/behaviours/use-page-visibility.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";

/** Stands in a camera screen while its camera is not running: it is about to start, or it may not. */
export function CameraPermissionGate({ action }: { /** What the camera is needed for. */ action: string }) {
  const { permissions, system } = useUi().platform;
  const [status, setStatus] = useState<PermissionStatus>();
  /** Goes up when the person may have been asked meanwhile. */
  const [returns, setReturns] = useState(0);
  usePageVisibility({ didPopNext: () => setReturns((count) => count + 1) });
  useEffect(
    () => system.onLifecycleChange((state) => state === "resumed" && setReturns((count) => count + 1)),
    [system],
  );
  useEffect(() => {
    let isShown = true;
    permissions.status("camera").then(
      (answer) => isShown && setStatus(answer),
      () => isShown && setStatus("denied"),
    );
    return () => void (isShown = false);
  }, [permissions, returns]);
  if (status === undefined || status === "granted") return <ProgressRing label="相机正在启动" />;
  return <PermissionPrompt permission="相关权限" action={action} />;
}
