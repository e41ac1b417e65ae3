import { useRef, type PointerEvent } from "react";
import { print } from "../../../core/print.ts";
import { printedReal } from "../../../core/printed-form.ts";
import { clamp } from "../../../platform/numbers/clamp.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { useZoomSetter } from "./use-zoom-setter.ts";

type Point = { readonly x: number; readonly y: number };
type Pinch = { readonly distance: number; readonly zoom: number };

const distanceOf = ([a, b]: readonly Point[]) => (a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0);

/** Two fingers on the picture zoom. The handlers stand on what lies around it. */
export function usePinchZoom(camera: CameraService, isOffered: boolean) {
  const setZoom = useZoomSetter(camera, "缩放");
  const fingers = useRef(new Map<number, Point>());
  const pinch = useRef<Pinch>(undefined);

  const down = ({ pointerId, clientX, clientY }: PointerEvent) => {
    fingers.current.set(pointerId, { x: clientX, y: clientY });
    const distance = distanceOf([...fingers.current.values()]);
    const mayZoom = isOffered && camera.isCameraReady && camera.lensDirection === "back";
    pinch.current = mayZoom && distance > 0 ? { distance, zoom: camera.currentZoom } : undefined;
  };
  const move = ({ pointerId, clientX, clientY }: PointerEvent) => {
    if (!fingers.current.has(pointerId)) return;
    fingers.current.set(pointerId, { x: clientX, y: clientY });
    if (!pinch.current) return;
    const scale = distanceOf([...fingers.current.values()]) / pinch.current.distance;
    const target = clamp(pinch.current.zoom * scale, camera.minZoom, camera.effectiveMaxZoom);
    if (Math.abs(target - camera.currentZoom) >= 0.01) void setZoom(target);
  };
  const up = ({ pointerId }: PointerEvent) => {
    fingers.current.delete(pointerId);
    if (!pinch.current) return;
    pinch.current = undefined;
    print(() => `RecognitionScreen: 缩放手势结束 - 最终级别: ${printedReal(camera.currentZoom)}`);
  };
  return { onPointerDown: down, onPointerMove: move, onPointerUp: up, onPointerCancel: up };
}
