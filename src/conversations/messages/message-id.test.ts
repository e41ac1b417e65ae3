import { afterEach, expect, test, vi } from "vitest";
import { continueAfterMessage, newMessageId } from "./message-id.ts";

afterEach(() => void vi.useRealTimers());

test("ids grow within a millisecond and after the clock was set back", () => {
  vi.useFakeTimers({ now: Date.now() + 1000 });
  const ids = [newMessageId(), newMessageId()];
  vi.setSystemTime(Date.now() - 3_600_000);
  ids.push(newMessageId());
  const first = Number(ids[0]);
  expect(ids.map(Number)).toEqual([first, first + 1, first + 2]);
  // What was stored before the app started has its place, too.
  continueAfterMessage(first + 5000);
  expect(Number(newMessageId())).toBe(first + 5001);
});
