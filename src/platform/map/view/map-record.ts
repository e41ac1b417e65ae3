import type { LatLng } from "../engine/geometry.ts";

export type MapMarker = LatLng & { title: string; isStation: boolean; isTerminal: boolean };
export type Pointer = LatLng & { heading?: number };

/** What a map holds, in plain values. */
export type MapRecord = {
  readonly id: number;
  /** None until the map knows where to look. */
  centre?: LatLng;
  zoom: number;
  /** The map SDK's number: 0 standard, 1 satellite, 2 night, 4 bus. */
  type: number;
  readonly markers: MapMarker[];
  line: readonly LatLng[];
  /** The marker that the app moves. */
  user?: Pointer;
  /** Where the phone itself is, unless the map was asked to hide it. */
  own?: Pointer;
  fusion?: Pointer;
  /** The points that the map was last fitted to. */
  fit?: { readonly points: readonly LatLng[]; readonly padding: number };
  /** Every call that the app made, oldest first. */
  readonly calls: string[];
};
