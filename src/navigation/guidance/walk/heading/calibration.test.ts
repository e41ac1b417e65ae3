import { expect, test } from "vitest";
import { Calibration } from "./calibration.ts";

test("who doesn't turn is asked ever more rarely, who turns hears what is left", () => {
  let seconds = 0;
  const told: string[] = [];
  const calibration = new Calibration(
    ({ type, dev }) => void told.push(`${seconds} ${type} ${dev ?? ""}`),
    () => seconds * 1000,
  );
  calibration.greets = false;
  calibration.begin(170);
  for (; seconds < 50; seconds++) {
    if (seconds === 40) calibration.turnTo(100);
    const before = told.length;
    calibration.tick();
    if (told.length > before) calibration.sentenceEnded();
  }
  const hint = "calibrationHint";
  expect(told).toEqual([`4 ${hint} 170`, `10 ${hint} 170`, `22 ${hint} 170`, `40 ${hint} 100`, `46 ${hint} 100`]);
  expect(calibration.isAwaited).toBe(true);
  calibration.begin(5);
  expect(calibration.isAwaited).toBe(false);
});
