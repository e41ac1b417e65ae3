import type { CameraFrame, CameraFrames } from "../../platform/camera.ts";
import { ImageSelector, type MotionSource } from "../images/image-selector.ts";

export type SelectedFrame = {
  /** The camera's number, by which its pixels can be pulled until the frame is given back. */
  readonly id: number;
  /** When it was offered, by `performance.now()`. */
  readonly time: number;
  readonly width: number;
  readonly height: number;
  /** How far the phone's picture stood aslant then, clockwise and in degrees. */
  readonly slant: number;
  readonly giveBack: () => void;
};

const selectionTime = 260;
/**
 * The colour is measured at a few points only, and a far lamp lies between them. A while after the last chosen frame the gate
 * stands open, so that one is chosen at least every half second.
 */
const longestGate = 500 - selectionTime;

/** Keeps the newest of the chosen frames for whoever is ready to look at it. */
export class TrafficLightFrameSource {
  private readonly selector: ImageSelector<Pick<SelectedFrame, "time" | "slant">>;
  private pending: SelectedFrame | undefined;
  private wake: (() => void) | undefined;
  private isJudging = false;
  private isClosed = false;
  private lastSelection = performance.now();

  constructor(
    motion: MotionSource,
    frames: Pick<CameraFrames, "keep">,
    /** Frames with less of a lamp's colour are left out. */
    public contentGate: number,
    private readonly slant: () => number,
  ) {
    this.selector = new ImageSelector(motion, frames, {
      maxWaitMs: selectionTime,
      frameRate: 12,
      selectFirstImmediately: true,
      // No frame is refused for motion: it only counts less.
      motionLimit: 4,
      weights: { motion: 0.35, exposure: 0.25, extra: 0.4 },
      frameFilter: (frame) => this.contentGateAccepts(frame),
      extraScorer: colorScore,
    });
  }

  /** Frames that come while one is being judged are left out. */
  async offer(frame: CameraFrame) {
    if (this.isClosed || this.isJudging) return;
    this.isJudging = true;
    const selected = await this.selector.offerFrame(frame, { time: performance.now(), slant: this.slant() });
    this.isJudging = false;
    if (!selected) return;
    if (this.isClosed) return selected.giveBack();
    this.lastSelection = performance.now();
    this.pending?.giveBack();
    const { id, width, height } = selected.frame;
    this.pending = { id, width, height, ...selected.extra, giveBack: selected.giveBack };
    this.wake?.();
  }

  /** Waits for a chosen frame, which the caller gives back; nothing once the source is closed. */
  async next(): Promise<SelectedFrame | undefined> {
    while (!this.isClosed && !this.pending) await new Promise<void>((resolve) => (this.wake = resolve));
    const { pending } = this;
    this.pending = undefined;
    return pending;
  }

  close() {
    this.isClosed = true;
    this.selector.reset();
    this.pending?.giveBack();
    this.pending = undefined;
    this.wake?.();
  }

  private contentGateAccepts(frame: CameraFrame) {
    return colorScore(frame) >= this.contentGate || performance.now() - this.lastSelection >= longestGate;
  }
}

/** A frame that wasn't measured is never left out. */
const colorScore = ({ measures }: CameraFrame) => measures.lampColour ?? 1;
