import { useEffect, useRef, useState, type CSSProperties } from "react";
import { print } from "../../../core/print.ts";
import { useIsShown } from "../../../ui/behaviours/use-shown.ts";
import { TurningRing } from "../../../ui/pieces/turning-ring.tsx";
import type { CameraEvent } from "../camera-event.ts";
import type { CameraService } from "../camera-service.ts";
import styles from "./advanced-camera-preview.module.css";
import { useCamera } from "./use-camera.ts";

export type PreviewState = "previewing" | "paused";
export const printPreviewState = (state: PreviewState) => `PreviewState.${state}`;

const linesBefore: Partial<Record<CameraEvent["type"], readonly string[]>> = {
  CameraSwitchStartEvent: ["镜头切换开始", "无静态图像，使用黑色兜底"],
  CameraSwitchCompleteEvent: ["镜头切换完成"],
};

/** The live picture, filling the space that it is given. Black while the camera is paused or changes its lens. */
export function AdvancedCameraPreview({ camera }: { camera: CameraService }) {
  useCamera(camera);
  const [state, setState] = useState<PreviewState>("previewing");
  useEffect(
    () =>
      camera.cameraEvents.add(({ type }) => {
        for (const line of linesBefore[type] ?? []) print(`AdvancedCameraPreview: ${line}`);
        setState(type === "CameraPauseEvent" || type === "CameraSwitchStartEvent" ? "paused" : "previewing");
      }),
    [camera],
  );
  const { controller } = camera;
  if (!controller?.isInitialized) {
    return (
      <div className={styles["area"]} aria-hidden="true">
        <TurningRing />
      </div>
    );
  }
  if (state === "paused") print("AdvancedCameraPreview: 无图像数据");
  const { width, height } = controller.previewSize ?? { width: 16, height: 9 };
  return (
    <div className={styles["area"]} aria-hidden="true">
      {state === "previewing" && (
        <LivePicture
          preview={controller.preview}
          isMirrored={controller.description.lensDirection === "front"}
          shape={{ "--long": width, "--short": height } as CSSProperties}
        />
      )}
    </div>
  );
}

type LivePictureProps = {
  preview: NonNullable<CameraService["controller"]>["preview"];
  /** People know themselves from the mirror. */
  isMirrored: boolean;
  shape: CSSProperties;
};

function LivePicture({ preview, isMirrored, shape }: LivePictureProps) {
  const video = useRef<HTMLVideoElement>(null);
  const isShown = useIsShown();
  // The pages behind this one have pictures, too.
  useEffect(() => (isShown ? preview?.showIn(video.current!) : undefined), [preview, isShown]);
  return <video ref={video} className={styles["picture"]} style={shape} data-mirrored={isMirrored} muted playsInline />;
}
