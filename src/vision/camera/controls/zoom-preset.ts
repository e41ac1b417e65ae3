/*
 * Defines the zoom presets and picks those that a camera's range allows.
 */
import type { CameraRange } from "../../../platform/camera.ts";

export const zoomPresetTable = {
  x0_5: { factor: 0.5, label: "0.5" },
  x1: { factor: 1, label: "1" },
  x2: { factor: 2, label: "2" },
  x3: { factor: 3, label: "3" },
} as const;
export type ZoomPreset = keyof typeof zoomPresetTable;

export const printZoomPreset = (preset: ZoomPreset) => `ZoomPreset.${preset}`;

/** In ascending order. */
export function zoomPresetsFor({ min, max }: CameraRange): ZoomPreset[] {
  // A minimum of 0.6 already admits x0_5, whereas x2 and x3 need their full factor: 1.8 is not
  // enough for x2.
  return [
    ...(min < 1 ? (["x0_5"] as const) : []),
    "x1",
    ...(max >= 2 ? (["x2"] as const) : []),
    ...(max >= 3 ? (["x3"] as const) : []),
  ];
}
