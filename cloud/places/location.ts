import { z } from "zod";
import type { LatLng } from "../../src/platform/map/engine/geometry.ts";

/** Places are written as "120.123500,31.196900": longitude first. */
export const writtenPlace = z
  .string()
  .regex(/^-?\d{1,3}(\.\d+)?,-?\d{1,2}(\.\d+)?$/)
  .transform((text) => {
    const [longitude, latitude] = text.split(",").map(Number) as [number, number];
    return { latitude, longitude };
  });

export const writePlace = ({ latitude, longitude }: LatLng) => `${longitude.toFixed(6)},${latitude.toFixed(6)}`;
