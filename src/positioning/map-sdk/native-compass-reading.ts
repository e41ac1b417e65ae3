import { numberIn, reportValues } from "../../platform/report-values.ts";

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

function readCompass(map: unknown): NativeCompassReading {
  const values = reportValues(map);
  return {
    magneticHeading: numberIn(values, "magneticHeading") ?? 0,
    trueHeading: numberIn(values, "trueHeading") ?? 0,
    headingAccuracy: numberIn(values, "headingAccuracy") ?? 0,
    accuracyLevel: levels.find((level) => level === values["accuracyLevel"]) ?? "medium",
    timestamp: Math.trunc(numberIn(values, "timestamp") ?? 0),
  };
}

let last: { readonly map: unknown; readonly reading: NativeCompassReading } | undefined;

/** Several listeners hear the same event, ten times a second: it is read once. */
export function parseCompassReading(map: unknown): NativeCompassReading {
  if (!last || last.map !== map) last = { map, reading: readCompass(map) };
  return last.reading;
}
