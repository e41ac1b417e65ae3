/** Where the phone believes to be, out of steps, direction and satellites. Degrees and metres. */
export type FusedPosition = {
  readonly lat: number;
  readonly lng: number;
  readonly heading: number;
  readonly accuracy: number;
  /** A fix was the last to correct it, and not a step. */
  readonly gps: boolean;
};

export const printFusedPosition = ({ lat, lng, heading, accuracy, gps }: FusedPosition) =>
  `FusedPosition(lat=${lat.toFixed(6)}, lng=${lng.toFixed(6)}, heading=${heading.toFixed(1)}°, ` +
  `accuracy=${accuracy.toFixed(1)}m, gps=${gps})`;
