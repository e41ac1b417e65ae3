import { print } from "../../core/print.ts";

/** The camera shows 30 pictures a second; one in so many is looked at. */
const usualStep = 4;
const slowStep = 8;
const slowLook = 200;

/** How often the live picture is looked at, and what that came to. */
export class FinderPace {
  private step = usualStep;
  private meanLook = 0;
  private looks = 0;
  private firstLook = 0;

  /** In milliseconds. */
  get interval() {
    return (this.step * 1000) / 30;
  }

  looked(milliseconds: number) {
    this.meanLook = this.meanLook === 0 ? milliseconds : 0.8 * this.meanLook + 0.2 * milliseconds;
    const step = this.meanLook > slowLook ? slowStep : usualStep;
    if (step !== this.step) {
      this.step = step;
      print(() => `⚙️ 自适应帧率: EMA推理=${this.meanLook.toFixed(1)}ms，跳帧间隔调整为${step}`);
    }
    if (this.looks++ === 0) this.firstLook = performance.now();
    if (this.looks % 30 === 0) this.report();
  }

  private report() {
    const seconds = (performance.now() - this.firstLook) / 1000;
    print("📊 ===== 帧数统计报告 =====");
    print(() => `📊 总处理帧数: ${this.looks}`);
    print(() => `📊 平均FPS: ${(this.looks / seconds).toFixed(2)}`);
    print(() => `📊 推理FPS: ${(1000 / this.meanLook).toFixed(2)}`);
    print(() => `📊 运行时长: ${Math.floor(seconds)}秒`);
    print(() => `📊 当前跳帧间隔: ${this.step}`);
    print("📊 ========================");
  }
}
