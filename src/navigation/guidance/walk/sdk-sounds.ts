import type { GuidanceCommand } from "../commands/guidance-command.ts";
import { print } from "../../../core/print.ts";

/** What the guidance has no words of its own for: lost satellites, and stairs, escalators and lifts ahead. */
const toldBySdk = /手机卫星定位信号|(?<!走完|离开)(?:阶梯|楼梯|台阶|扶梯|电梯)/;

/** Whether a sentence of the map SDK is heard: the guidance has said the others in its own words. */
export function isSdkSoundHeard(text: string) {
  const found = toldBySdk.exec(text)?.[0];
  print(() =>
    found
      ? `WalkingPlanner: SDK sound passthrough [${found}] - "${text}"`
      : `WalkingPlanner: SDK sound suppressed (not in whitelist) - "${text}"`,
  );
  return found !== undefined;
}

/** For so many metres a sentence of the map SDK holds. */
const reach = 25;

/** Passes on what the map SDK says of its own accord. It is also asked to read aloud: what it said just before isn't news. */
export class SdkSounds {
  private last: { readonly text: string; readonly remain: number } | undefined;

  /** `remain` are the metres to the way's end at any moment. */
  hear(soundText: string, remain: () => number): GuidanceCommand | undefined {
    const { last } = this;
    const here = remain();
    if (!isSdkSoundHeard(soundText)) return undefined;
    if (last?.text === soundText && Math.abs(last.remain - here) < reach) return undefined;
    this.last = { text: soundText, remain: here };
    const sound = (): GuidanceCommand | undefined =>
      Math.abs(remain() - here) < reach ? { type: "sdkNaviSound", soundText, later: sound } : undefined;
    return sound();
  }
}
