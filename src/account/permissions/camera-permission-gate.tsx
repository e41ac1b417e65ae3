import { useEffect, useState } from "react";
import type { PermissionStatus } from "../../platform/permissions.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";

/** Stands in a camera screen while its camera is not running: it is about to start, or it may not. */
export function CameraPermissionGate({ action }: { /** What the camera is needed for. */ action: string }) {
  const { permissions } = useUi().platform;
  const [status, setStatus] = useState<PermissionStatus>();
  useEffect(() => {
    let isShown = true;
    permissions.status("camera").then(
      (answer) => isShown && setStatus(answer),
      () => isShown && setStatus("denied"),
    );
    return () => void (isShown = false);
  }, [permissions]);
  if (status === undefined || status === "granted") return <ProgressRing label="相机正在启动" />;
  return <PermissionPrompt permission="相关权限" action={action} />;
}
