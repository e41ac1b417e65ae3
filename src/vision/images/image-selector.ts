import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { clamp } from "../../platform/numbers/clamp.ts";
import type { MotionManager } from "../../positioning/motion-manager.ts";
import { motionFlags, type MotionState } from "../../positioning/motion-state.ts";
import type { CameraFrame, CameraFrames } from "../../platform/camera.ts";
import type { FrameMetadata } from "../camera/frames/frame-metadata.ts";

/** How the phone is held. */
export type MotionSource = Pick<MotionManager, "motionState" | "isStableLongEnough">;

type SelectorSettings = {
  /** How long frames are compared before the best of them is given out. */
  readonly maxWaitMs?: number;
  /** As many frames are expected in a second. */
  readonly frameRate?: number;
  /** The first good frame doesn't wait for better ones. */
  readonly selectFirstImmediately?: boolean;
  readonly frameFilter?: (frame: CameraFrame) => boolean;
  /** From 0 to 1. */
  readonly extraScorer?: (frame: CameraFrame) => number;
  /** From 0, still, to 3, shaken. */
  readonly motionLimit?: number;
  readonly weights?: { readonly motion: number; readonly exposure: number; readonly extra: number };
};

const shortestGap = 100;
const share = (value: number) => clamp(value, 0, 1);

/** Picks the sharpest frames out of a camera's stream: one of each short while. */
export class ImageSelector<Extra = undefined> {
  private readonly settings;
  private best: FrameMetadata<Extra> | undefined;
  /** How many frames the best one was chosen from, and when they began. */
  private candidates = 0;
  private since = 0;
  private lastSelection: number | undefined;

  constructor(
    private readonly motion: MotionSource,
    private readonly frames: Pick<CameraFrames, "keep">,
    settings: SelectorSettings = {},
  ) {
    this.settings = {
      maxWaitMs: 200,
      frameRate: 30,
      selectFirstImmediately: false,
      motionLimit: 2,
      weights: { motion: 0.5, exposure: 0.5, extra: 0 },
      ...settings,
    };
  }

  /** So many frames are compared at most. */
  get windowSize() {
    return Math.ceil((this.settings.frameRate * this.settings.maxWaitMs * 1.5) / 1000);
  }

  /** Now and then gives the best frame of the latest ones. It is the caller's to give back. */
  async offerFrame(frame: CameraFrame, extra: Extra): Promise<FrameMetadata<Extra> | undefined> {
    try {
      const { motionState: motion } = this.motion;
      const { motionLimit, frameFilter } = this.settings;
      if (motionLevel(motion) > motionLimit || (frameFilter && !frameFilter(frame))) return undefined;
      if (this.candidates++ === 0) this.since = frame.time;
      const score = this.scoreOf(frame, motion);
      this.forgetThePast(frame.time);
      if (!this.best || score > this.best.score) await this.prefer({ score, frame, motion, extra });
      return this.best && this.isTimeToSelect(frame.time) ? this.select(this.best, frame.time) : undefined;
    } catch (error) {
      print(() => `ImageSelector: 处理帧时出错: ${printed(error)}`);
      return undefined;
    }
  }

  /** Also for who offers no more frames. */
  reset() {
    this.lastSelection = undefined;
    this.forgetBest();
    this.candidates = 0;
  }

  /** After a while without frames that were good enough, the best one shows what is no longer there. */
  private forgetThePast(now: number) {
    const window = (this.windowSize * 1000) / this.settings.frameRate;
    if (this.best && now - this.best.frame.time > window) this.forgetBest();
  }

  private forgetBest() {
    this.best?.giveBack();
    this.best = undefined;
  }

  private async prefer(candidate: Omit<FrameMetadata<Extra>, "timestamp" | "giveBack">) {
    const { best } = this;
    const giveBack = await this.frames.keep(candidate.frame.id);
    // Too late for this frame, or somebody has started over meanwhile.
    if (!giveBack) return;
    if (best !== this.best || this.candidates === 0) return giveBack();
    this.forgetBest();
    this.best = { timestamp: new Date(), ...candidate, giveBack };
  }

  private isTimeToSelect(now: number) {
    const { lastSelection } = this;
    if (lastSelection === undefined && this.settings.selectFirstImmediately) return true;
    const hasWaited = now - this.since >= this.settings.maxWaitMs || this.candidates >= this.windowSize;
    return hasWaited && (lastSelection === undefined || now - lastSelection >= shortestGap);
  }

  private select(best: FrameMetadata<Extra>, now: number) {
    this.lastSelection = now;
    this.best = undefined;
    this.candidates = 0;
    return best;
  }

  private scoreOf(frame: CameraFrame, { linear, angular }: MotionState) {
    const { weights, extraScorer } = this.settings;
    const steadiness = 0.6 * Math.exp(-2 * linear) + 0.4 * Math.exp(-3 * angular);
    const motion = this.motion.isStableLongEnough ? Math.min(1, 1.15 * steadiness) : steadiness;
    const extra = extraScorer && weights.extra > 0 ? share(extraScorer(frame)) * weights.extra : 0;
    return motion * weights.motion + exposureScore(frame) * weights.exposure + extra;
  }
}

function motionLevel({ flags }: MotionState) {
  if (flags & (motionFlags.linearJitter | motionFlags.fastRotation)) return 3;
  return flags & (motionFlags.linearMovement | motionFlags.rotation) ? 1 : 0;
}

/** A short exposure blurs little, a low sensitivity keeps the picture clean. */
function exposureScore({ sensorExposureTime, sensorSensitivity: iso }: CameraFrame) {
  let sum = 0;
  let total = 0;
  if (sensorExposureTime !== undefined) {
    sum += 0.6 * share(1 - Math.exp((-0.046 * 1e9) / sensorExposureTime));
    total += 0.6;
  }
  if (iso !== undefined) {
    sum += 0.4 * share(iso <= 100 ? 0.9 + 0.1 * share(1 - iso / 100) : 0.9 * (100 / iso) ** 0.3);
    total += 0.4;
  }
  return total === 0 ? 0.5 : sum / total;
}
