import { printed } from "../../../core/printed-form.ts";

/** What one tab shows: lines under a heading. */
export type DebugSection = { readonly heading?: string; readonly lines: readonly string[] };

/** Before the link that the walker is on. */
export const currentMark = "▶ ";

/** Local time, as 15:08:09.042. */
export const formatDebugTime = (time: Date) =>
  `${time.toTimeString().slice(0, 8)}.${String(time.getMilliseconds()).padStart(3, "0")}`;

export const quoted = (text: string | undefined) => `"${text ?? ""}"`;
export const orUnknown = (value: unknown) => (value === undefined ? "?" : printed(value));
