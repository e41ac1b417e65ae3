import { print } from "../print.ts";

type Span = "today" | "yesterday" | "thisYear" | "otherYear";

const spanNames: Record<Span, string> = {
  today: "今天",
  yesterday: "昨天",
  thisYear: "今年",
  otherYear: "其他年份",
};
const day = 24 * 60 * 60 * 1000;
const twoDigits = (value: number) => String(value).padStart(2, "0");

function spanOf(time: Date, now: Date): Span {
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  if (time.toDateString() === midnight.toDateString()) return "today";
  if (time.toDateString() === new Date(midnight.getTime() - day).toDateString()) return "yesterday";
  return time.getFullYear() === now.getFullYear() ? "thisYear" : "otherYear";
}

/** As stored: ISO 8601 in the phone's own time, without a zone. */
export const localTimeText = (time = new Date()) =>
  new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString().slice(0, -1);

/** Short, for the eye: "09:05", "昨天 09:05", "03-07 09:05", "2023 03-07 09:05". */
export function visibleTimestampText(time: Date, now = new Date()) {
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
  const date = `${twoDigits(time.getMonth() + 1)}-${twoDigits(time.getDate())}`;
  return textIn(spanOf(time, now), "显示", clock, date, `${time.getFullYear()} ${date}`);
}

/** In words, for the ear: "9点05分", "昨天 9点05分", "3月7日 9点05分", "2023年3月7日 9点05分". */
export function accessibleTimestampText(time: Date, now = new Date()) {
  const clock = `${time.getHours()}点${twoDigits(time.getMinutes())}分`;
  const date = `${time.getMonth() + 1}月${time.getDate()}日`;
  return textIn(spanOf(time, now), "无障碍显示", clock, date, `${time.getFullYear()}年${date}`);
}

function textIn(span: Span, use: string, clock: string, date: string, fullDate: string) {
  const text = {
    today: clock,
    yesterday: `昨天 ${clock}`,
    thisYear: `${date} ${clock}`,
    otherYear: `${fullDate} ${clock}`,
  }[span];
  print(() => `TimestampWidget: ${spanNames[span]}${use}: ${text}`);
  return text;
}
