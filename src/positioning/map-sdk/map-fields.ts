import * as z from "zod/mini";

/** Fields as the map SDK sends them: what is missing takes its default, what is of another kind fails the whole record. */
export const real = z.pipe(
  z.nullish(z.number()),
  z.transform((value) => value ?? 0),
);
export const whole = z.pipe(
  z.nullish(z.number()),
  z.transform((value) => Math.trunc(value ?? 0)),
);
export const optionalWhole = z.pipe(
  z.nullish(z.number()),
  z.transform((value) => (typeof value === "number" ? Math.trunc(value) : undefined)),
);
export const text = z.pipe(
  z.nullish(z.string()),
  z.transform((value) => value ?? ""),
);
export const optionalText = z.pipe(
  z.nullish(z.string()),
  z.transform((value) => value ?? undefined),
);
/** The value's text form, if there is anything in it. */
export const anyText = z.pipe(
  z.optional(z.unknown()),
  z.transform((value) => (value === null || value === undefined ? undefined : String(value as string) || undefined)),
);

export type SdkMap = Readonly<Record<string, unknown>>;
export const isSdkMap = (value: unknown): value is SdkMap =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** A list of maps; an entry that is none becomes an empty one. */
export const sdkMaps = z.pipe(
  z.nullish(z.array(z.unknown())),
  z.transform((list) => list?.map((entry): SdkMap => (isSdkMap(entry) ? { ...entry } : {}))),
);
