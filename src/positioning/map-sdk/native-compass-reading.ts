import * as z from "zod/mini";
import { real, whole } from "./map-fields.ts";

const levels = ["high", "medium", "low", "unreliable"] as const;
export type CompassAccuracy = (typeof levels)[number];

/** What the phone's compass says, in degrees clockwise from north. */
export type NativeCompassReading = {
  readonly magneticHeading: number;
  readonly trueHeading: number;
  readonly headingAccuracy: number;
  readonly accuracyLevel: CompassAccuracy;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
};

const reading = z.object({
  magneticHeading: real,
  trueHeading: real,
  headingAccuracy: real,
  accuracyLevel: z.pipe(
    z.optional(z.unknown()),
    z.transform((value): CompassAccuracy => levels.find((level) => level === value) ?? "medium"),
  ),
  timestamp: whole,
});
export const parseCompassReading = (map: unknown): NativeCompassReading => reading.parse(map);
