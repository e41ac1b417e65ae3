import { print } from "../../core/print.ts";
import { printedReal } from "../../core/printed-form.ts";
import { turnBetween } from "../compass-name.ts";

export type MagneticDisturbanceLevel = "undisturbed" | "suspected" | "disturbed";

/** How far the compass is trusted. */
const weights: Readonly<Record<MagneticDisturbanceLevel, number>> = { undisturbed: 1, suspected: 0.5, disturbed: 0.1 };
/** In degrees, by the phone's own word. */
const mostInexact = 25;
/** Nobody turns by so many degrees in so many milliseconds. */
const jump = { degrees: 30, time: 500 };
const windowSize = 30;

/** Notices when steel or a current near the phone turns its compass away. */
export class MagneticDisturbanceDetector {
  level: MagneticDisturbanceLevel = "undisturbed";
  private window: { readonly heading: number; readonly time: number }[] = [];
  private bad = 0;
  private good = 0;

  constructor(private readonly now = () => performance.now()) {}

  get weight() {
    return weights[this.level];
  }

  update(heading: number, headingAccuracy: number) {
    const time = this.now();
    this.window = [...this.window, { heading, time }].slice(-windowSize);
    const isInexact = headingAccuracy < 0 || headingAccuracy > mostInexact;
    const hasJumped = this.window.some(
      (other) => time - other.time <= jump.time && turnBetween(other.heading, heading) > jump.degrees,
    );
    if (isInexact || hasJumped) {
      this.bad++;
      this.good = 0;
      if (this.bad > 2) this.setLevel(isInexact ? "disturbed" : "suspected");
    } else {
      this.bad = 0;
      this.good++;
      if (this.good > 5) this.setLevel("undisturbed");
    }
  }

  reset() {
    this.level = "undisturbed";
    this.window = [];
    this.bad = 0;
    this.good = 0;
    print("MagneticDisturbanceDetector: 已重置");
  }

  private setLevel(level: MagneticDisturbanceLevel) {
    if (level === this.level) return;
    this.level = level;
    const weight = printedReal(this.weight);
    print(() => `MagneticDisturbanceDetector: 等级 → MagneticDisturbanceLevel.${level}, 权重 → ${weight}`);
  }
}
