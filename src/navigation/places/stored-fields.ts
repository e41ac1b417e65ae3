import * as z from "zod/mini";
import { localTimeText } from "../../core/language/timestamp-texts.ts";

/** A field of the user's files: what is absent is written as null. */
const optional = <Value>(type: z.ZodMiniType<Value, Value>) =>
  z.codec(z.nullish(type), z.optional(type), {
    decode: (value) => value ?? undefined,
    encode: (value) => value ?? null,
  });
export const optionalText = optional(z.string());
export const optionalNumber = optional(z.number());

/** ISO 8601 in the phone's own time, without a zone. */
export const localTime = z.codec(z.string().check(z.refine((text) => !Number.isNaN(Date.parse(text)))), z.date(), {
  decode: (text) => new Date(text),
  encode: (time) => localTimeText(time),
});
