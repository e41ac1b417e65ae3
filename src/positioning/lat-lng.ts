import { printedReal } from "../core/printed-form.ts";

/** A place on the earth in degrees, north and east positive. */
export type LatLng = { readonly latitude: number; readonly longitude: number };

export const printLatLng = ({ latitude, longitude }: LatLng) =>
  `LatLng(${printedReal(latitude)}, ${printedReal(longitude)})`;
