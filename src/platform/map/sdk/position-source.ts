/** Where the phone is, as its receiver knows it, in the map SDK's coordinates (GCJ-02). */
export type Fix = {
  readonly latitude: number;
  readonly longitude: number;
  /** Metres. */
  readonly accuracy?: number;
  readonly altitude?: number;
  /** Metres a second. */
  readonly speed?: number;
  /** Where the phone moves to, in degrees. */
  readonly bearing?: number;
  /** When it was there, in milliseconds since the epoch; now, if nothing is said. */
  readonly timestamp?: number;
};

export type PositionSource = {
  /** None when the position can't be known. */
  current(): Promise<Fix | undefined>;
  /** Tells each new fix, about one a second, and why there are none. */
  watch(hear: (fix: Fix) => void, fail?: (error: unknown) => void): () => void;
};

/** Tells where the phone points, in degrees from north. */
export type HeadingSource = (hear: (heading: number) => void) => () => void;
