import { printedReal } from "../../core/printed-form.ts";
import { isSdkMap } from "./map-fields.ts";
import * as z from "zod/mini";

/** In the map SDK's coordinates. */
export type LatLng = { readonly latitude: number; readonly longitude: number };

export const printLatLng = ({ latitude, longitude }: LatLng) =>
  `LatLng(${printedReal(latitude)}, ${printedReal(longitude)})`;

/** Exactly these two keys, in this order. */
export const latLngToMap = ({ latitude, longitude }: LatLng) => ({ latitude, longitude });

const point = z.object({ latitude: z.number(), longitude: z.number() });
/** A list of points; an entry that is none lies at 0, 0. */
export const points = z.pipe(
  z.nullish(z.array(z.unknown())),
  z.transform((list): readonly LatLng[] =>
    (list ?? []).map((entry) => (isSdkMap(entry) ? point.parse(entry) : { latitude: 0, longitude: 0 })),
  ),
);
