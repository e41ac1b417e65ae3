import { expect, test } from "vitest";
import { accessibleTimestampText, visibleTimestampText } from "./timestamp-texts.ts";

test.each([
  { time: "2024-01-01T00:00", visible: "00:00", spoken: "0点00分" },
  { time: "2023-12-31T09:05", visible: "昨天 09:05", spoken: "昨天 9点05分" },
  { time: "2024-01-02T18:30", visible: "01-02 18:30", spoken: "1月2日 18点30分" },
  { time: "2023-03-07T09:05", visible: "2023 03-07 09:05", spoken: "2023年3月7日 9点05分" },
])("on New Year's Day $time is $visible", ({ time, visible, spoken }) => {
  const now = new Date("2024-01-01T12:00");
  expect(visibleTimestampText(new Date(time), now)).toBe(visible);
  expect(accessibleTimestampText(new Date(time), now)).toBe(spoken);
});
