import * as z from "zod/mini";

/** A time in the lifts' files, as ISO 8601. */
export const storedTime = z.pipe(
  z.string().check(z.refine((text) => !Number.isNaN(Date.parse(text)))),
  z.transform((text) => new Date(text)),
);
