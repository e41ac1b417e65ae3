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

/** Milliseconds: so long somebody without satellites may wonder whether they are still being led. */
const longestSilence = 30_000;

/** Passes on what the map SDK says of its own accord. It is also asked to read aloud: what it said just before isn't news. */
export class SdkSounds {
  private last: { readonly text: string; readonly remain: number } | undefined;
  private lost: { readonly text: string; since: number } | undefined;

  constructor(
    /** The metres to the way's end at any moment. */
    private readonly remain: () => number,
    /** In milliseconds. */
    private readonly now: () => number,
  ) {}

  hear(soundText: string): GuidanceCommand | undefined {
    const { last } = this;
    const here = this.remain();
    if (!isSdkSoundHeard(soundText)) return undefined;
    if (last?.text === soundText && Math.abs(last.remain - here) < reach) return undefined;
    this.last = { text: soundText, remain: here };
    if (soundText.includes("卫星")) this.lost = { text: soundText, since: this.now() };
    return this.soundFrom(soundText, here);
  }

  /** There are satellites again. */
  found() {
    this.lost = undefined;
  }

  /** Each second: what is to be said again. */
  tick() {
    const { lost } = this;
    if (!lost || this.now() - lost.since < longestSilence) return undefined;
    lost.since = this.now();
    return this.soundFrom(lost.text, this.remain());
  }

  private soundFrom(soundText: string, here: number) {
    const sound = (): GuidanceCommand | undefined =>
      Math.abs(this.remain() - here) < reach ? { type: "sdkNaviSound", soundText, later: sound } : undefined;
    return sound();
  }
}
