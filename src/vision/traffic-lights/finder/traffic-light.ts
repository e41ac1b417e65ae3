/** 0 is red, 1 is green. Nothing else is ever found. */
export type LightLabel = 0 | 1;
export const red = 0;
export const green = 1;

/** From here on a light counts. */
export const leastProb = 0.45;

/** A picture tells nothing any more once it is so old, in milliseconds. */
export const longestTrust = 1600;

/** A lit traffic lamp. The box is that of the lamp, not of its housing, in pixels of the picture. */
export type TrafficLight = {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly label: LightLabel;
  /** From `leastProb` it counts, from 0.55 it may be told early, from 0.72 nobody checks its colour again. */
  readonly prob: number;
};
