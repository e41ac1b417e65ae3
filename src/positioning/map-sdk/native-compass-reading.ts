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
let last: { readonly map: unknown; readonly reading: NativeCompassReading } | undefined;

/** Several listeners hear the same event, ten times a second: it is read once. */
export function parseCompassReading(map: unknown): NativeCompassReading {
  if (!last || last.map !== map) last = { map, reading: reading.parse(map) };
  return last.reading;
}
