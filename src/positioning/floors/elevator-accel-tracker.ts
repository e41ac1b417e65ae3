import { print } from "../../core/print.ts";
import { hectopascalPerMetre, usableStep, type VerticalMotion, type VerticalSample } from "./vertical-motion.ts";

const windowSize = 50;
const sustainedAfter = 15;
const slowest = 0.003;

const log = (line: () => string) => print(() => `ElevatorAccelTracker: ${line()}`);

/** Feels whether the car is moving: a long, even pull straight up or down begins a ride. */
export class ElevatorAccelTracker {
  private readonly verticals = new Float64Array(windowSize);
  private readonly ratios = new Float64Array(windowSize);
  private next = 0;
  private count = 0;
  private sums = { vertical: 0, square: 0, ratio: 0 };
  private windowMean = 0;
  private consecutiveWindows = 0;
  private sustained = false;
  private isActive = false;
  private idleCount = 0;
  /** In hPa a second. */
  private velocity = 0;
  private moved = 0;
  private lastTime: number | undefined;
  private leave: (() => void) | undefined;

  constructor(private readonly motion: VerticalMotion) {}

  get active() {
    return this.isActive;
  }
  /** In hPa. */
  get displacement() {
    return this.moved;
  }

  start() {
    if (this.leave) return;
    this.startOver();
    this.lastTime = undefined;
    this.leave = this.motion.listen((sample) => this.judge(sample));
    log(() => "启动");
  }

  stop() {
    if (!this.leave) return;
    this.leave();
    this.leave = undefined;
    this.lastTime = undefined;
    log(() => `停止 (位移: ${this.moved.toFixed(3)} hPa, 打折: ${(0.9 * this.moved).toFixed(3)} hPa)`);
  }

  /** The pressure says that the car has stopped. */
  resetActiveState() {
    this.startOver();
    log(() => "外部触发 resetActiveState (active → idle)");
  }

  private startOver() {
    this.next = this.count = 0;
    this.sums = { vertical: 0, square: 0, ratio: 0 };
    this.windowMean = this.consecutiveWindows = this.idleCount = 0;
    this.velocity = this.moved = 0;
    this.sustained = this.isActive = false;
  }

  private judge({ vertical, total, time }: VerticalSample) {
    this.remember(vertical, total > 0.05 ? Math.abs(vertical) / total : 0);
    if (this.count === windowSize) {
      this.consecutiveWindows = this.isWindowEven() ? this.consecutiveWindows + 1 : 0;
      this.sustained = this.consecutiveWindows >= sustainedAfter;
    }
    const step = usableStep(time, this.lastTime);
    this.lastTime = time;
    if (step === undefined) return;
    if (this.isActive) this.move(vertical, step);
    else if (this.sustained) this.begin();
  }

  private remember(vertical: number, ratio: number) {
    const { sums, next } = this;
    if (this.count === windowSize) {
      const old = this.verticals[next]!;
      sums.vertical -= old;
      sums.square -= old ** 2;
      sums.ratio -= this.ratios[next]!;
    } else this.count++;
    this.verticals[next] = vertical;
    this.ratios[next] = ratio;
    sums.vertical += vertical;
    sums.square += vertical ** 2;
    sums.ratio += ratio;
    this.next = (next + 1) % windowSize;
  }

  private isWindowEven() {
    const { sums } = this;
    const mean = (this.windowMean = sums.vertical / windowSize);
    if (Math.abs(mean) <= (this.isActive ? 0.02 : 0.1)) return false;
    if (sums.square / windowSize - mean ** 2 >= 0.15 || sums.ratio / windowSize <= 0.6) return false;
    let alike = 0;
    for (const value of this.verticals) if (value >= 0 === mean >= 0) alike++;
    return alike / windowSize > 0.8;
  }

  private move(vertical: number, step: number) {
    if (this.sustained) this.velocity += vertical * hectopascalPerMetre * step;
    else this.velocity *= 0.99995;
    this.moved += this.velocity * step;
    this.idleCount = this.sustained || Math.abs(this.velocity) >= slowest ? 0 : this.idleCount + 1;
    if (this.idleCount < windowSize) return;
    this.isActive = false;
    this.velocity = 0;
    log(() => `active → idle (位移: ${this.moved.toFixed(3)} hPa)`);
  }

  /** The pull is noticed one and a half seconds late: what the car has done since is made up for. */
  private begin() {
    const pull = this.windowMean * hectopascalPerMetre;
    this.velocity = 1.5 * pull;
    this.moved = 0.5 * pull * 1.5 ** 2;
    this.isActive = true;
    this.idleCount = 0;
    log(
      () =>
        `idle → active (回推速度: ${this.velocity.toFixed(4)} hPa/s, 回推位移: ${this.moved.toFixed(4)} hPa, ` +
        `窗口均值: ${this.windowMean.toFixed(3)} m/s²)`,
    );
  }
}
