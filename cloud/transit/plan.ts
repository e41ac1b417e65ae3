import type { Line } from "./town-lines.ts";
import type { Walk } from "./walks.ts";

/** From one stop of a line to a later one, both counted from 0. */
export type Ride = { readonly line: Line; readonly from: number; readonly to: number };

/** A way by public transport: a walk before each ride, and the last one to the goal. */
export type Plan = {
  readonly rides: readonly Ride[];
  readonly walks: readonly Walk[];
  /** All of it, waiting included. */
  readonly duration: number;
  /** Metres on foot. */
  readonly walking: number;
};
