import { useEffect, useRef, useState } from "react";
import { clamp } from "../../../platform/numbers/clamp.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { useCamera } from "../../camera/preview/use-camera.ts";
import { useZoomSetter } from "./use-zoom-setter.ts";
import styles from "./zoom-bar.module.css";
import { nextZoomDown, nextZoomUp, zoomLabel, zoomSteps } from "./zoom-steps.ts";

/** The zoom of the back camera. A finger slides it; a screen reader and the buttons take it from step to step. */
export function ZoomBar({ camera }: { camera: CameraService }) {
  useCamera(camera);
  const { announcer, platform } = useUi();
  const setZoom = useZoomSetter(camera);
  const isTouched = useRef(false);
  const [isHuaweiOrHonor, setHuaweiOrHonor] = useState(false);
  useEffect(() => void camera.isHuaweiOrHonorDevice().then(setHuaweiOrHonor), [camera]);

  const [min, max] = [camera.minZoom, camera.effectiveMaxZoom];
  if (!camera.isCameraReady || camera.lensDirection !== "back" || max - min < 0.01) return null;
  const zoom = clamp(camera.currentZoom, min, max);
  const steps = zoomSteps({ min, max });
  const [up, down] = [nextZoomUp(steps, zoom), nextZoomDown(steps, zoom)];

  // These phones don't say the new value of what was adjusted.
  const announce = (value: number) => {
    if (isHuaweiOrHonor && platform.screenReader.isOn) announcer.announce(`变焦 ${zoomLabel(value)}`);
  };
  const change = (value: number) => {
    if (isTouched.current) return void setZoom(value);
    const next = value > zoom ? up : down;
    void setZoom(next);
    announce(next);
  };
  const touch = (isDown: boolean) => () => void (isTouched.current = isDown);
  return (
    <div className={styles["bar"]}>
      <button type="button" aria-hidden="true" tabIndex={-1} onClick={() => void setZoom(down)}>
        <Icon name="minus" size={24} />
      </button>
      <input
        type="range"
        aria-label="变焦"
        aria-valuetext={zoomLabel(zoom)}
        min={min}
        max={max}
        step="any"
        value={zoom}
        onChange={(event) => change(event.target.valueAsNumber)}
        onPointerDown={touch(true)}
        onPointerUp={touch(false)}
        onPointerCancel={touch(false)}
        onFocus={() => announce(zoom)}
      />
      <button type="button" aria-hidden="true" tabIndex={-1} onClick={() => void setZoom(up)}>
        <Icon name="plus" size={24} />
      </button>
    </div>
  );
}
