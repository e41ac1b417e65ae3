import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Metres } from "../guidance/way/test-way.ts";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import { createWalkWithAlerts, target } from "./test-alerts.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const stages = [300, 100, 20] as const;
const between = ([x1, y1]: Metres, [x2, y2]: Metres) => Math.hypot(x2 - x1, y2 - y1);

/** The patient way takes some milliseconds each time. */
async function pass(milliseconds: number) {
  vi.advanceTimersByTime(milliseconds);
  for (let turn = 0; turn < 20; turn++) await Promise.resolve();
}

/** What the user waits for, and what may be told of it: a stage that the true place and the last error allow. */
type Wish = { name: string; at: Metres; possible: Set<number>; heard: number[] };

test("on 500 walks and rides nothing is told twice, too early or of another place, and who walks there hears all", async () => {
  const random = randomFrom(35);
  const within = (least: number, most: number) => least + random() * (most - least);
  const isSo = (chance: number) => random() < chance;
  const faults: string[] = [];
  let arrivals = 0;

  for (let trip = 0; trip < 500; trip++) {
    const isCalm = trip % 3 === 0;
    const speed = isCalm ? 1.4 : within(1, 15);
    let walk = createWalkWithAlerts();
    let here: Metres = [0, 0];
    let wish: Wish | undefined;
    /** Where the user really was when the phone last told where they are. */
    let fix = { at: here, accuracy: 0 };
    const allow = () => {
      for (const stage of stages) {
        if (wish && between(fix.at, wish.at) <= stage + fix.accuracy) wish.possible.add(stage);
      }
    };
    const wishFor = async () => {
      const angle = within(0, 2 * Math.PI);
      const metres = within(isCalm ? 320 : 30, 700);
      const at: Metres = [here[0] + metres * Math.cos(angle), here[1] + metres * Math.sin(angle)];
      const next: Wish = { name: `店${trip}-${Math.round(at[0])}`, at, possible: new Set(), heard: [] };
      wish = next;
      allow();
      await walk.alerts.setProximityAlert(target(next.name, at));
      return next;
    };
    const listen = () => {
      for (const text of walk.heard()) {
        const [, metres, name] = /^(?:还有(\d+)米|您已)到达(.*)$/.exec(text)!;
        const stage = metres === undefined ? 20 : Number(metres) > 100 ? 300 : 100;
        const isRight = wish && name === wish.name && wish.possible.has(stage);
        if (!isRight || stage >= Math.min(...wish!.heard, Infinity))
          faults.push(`${trip}: ${text}, wanted ${wish?.name}, heard ${wish?.heard.join()}`);
        wish?.heard.push(stage);
      }
    };
    let goal = await wishFor();

    for (let step = 0; step < 700 / speed + 10; step += 4) {
      const left = between(here, goal.at);
      const share = Math.min(1, (speed * 4) / left);
      here = [here[0] + (goal.at[0] - here[0]) * share, here[1] + (goal.at[1] - here[1]) * share];
      const accuracy = isCalm ? within(3, 10) : within(3, isSo(0.5) ? 20 : 500);
      const [error, angle] = [within(0, accuracy), within(0, 2 * Math.PI)];
      if (walk.app.isShown) {
        fix = { at: here, accuracy };
        allow();
        walk.at([here[0] + error * Math.cos(angle), here[1] + error * Math.sin(angle)], { accuracy });
      }
      if (!isCalm) {
        if (isSo(0.1)) walk.isBusySpeaking(isSo(0.5));
        listen();
        if (isSo(0.05)) walk.app.set(!walk.app.isShown);
        if (isSo(0.03)) goal = await wishFor();
        listen();
        if (isSo(0.01)) {
          wish = undefined;
          await walk.alerts.clearProximityAlert();
        }
        if (isSo(0.02)) {
          await pass(0);
          walk = createWalkWithAlerts(new Map(walk.stored));
          await pass(0);
        }
        if (isSo(0.01)) {
          const isOther = isSo(0.5);
          await walk.alerts.endWork();
          walk.signIn(undefined);
          if (isOther) wish = undefined;
          walk.signIn(isOther ? "hong" : "ming");
          if (isOther) walk.signIn("ming");
        }
      }
      await pass(4000);
      listen();
    }
    if (isCalm && goal.heard.join() !== "300,100,20") faults.push(`${trip}: heard only ${goal.heard.join()}`);
    arrivals += Number(goal.heard.includes(20));
  }
  expect(faults).toEqual([]);
  expect(arrivals).toBeGreaterThan(250);
});
