/** What is asked of the selector that picks the best frame of each short while. */
export type FrameSelection<Frame> = {
  readonly maxWaitMs: number;
  readonly frameRate: number;
  readonly selectFirstImmediately: boolean;
  readonly motionLimit: number;
  readonly weights: { readonly motion: number; readonly exposure: number; readonly extra: number };
  readonly frameFilter: (frame: Frame) => boolean;
  readonly extraScorer: (frame: Frame) => number;
};

export interface FrameSelector<Frame> {
  /** Now and then gives the best frame of the latest ones, with the `extra` that it was offered with. */
  offerFrame(frame: Frame, extra: number): { readonly frame: Frame; readonly extra: number } | undefined;
  reset(): void;
}

export interface CameraFrames<Frame> {
  createSelector(selection: FrameSelection<Frame>): FrameSelector<Frame>;
  /** How much lit red or green a frame shows, from 0 to 1. */
  colorScore(frame: Frame): number;
  /** Called once for each frame that the selector has given out. */
  giveBack(frame: Frame): void;
}

/** Frames below the threshold show no lamp's colour and are left out. */
export type ContentGate = { readonly isOn: boolean; readonly threshold: number };

/** A frame and when it was offered, by `performance.now()`. */
export type SelectedFrame<Frame> = { readonly frame: Frame; readonly time: number };

const selectionTime = 260;
/**
 * The score sees only a few points of a frame, and a far lamp lies between them. A while after the last chosen frame the gate
 * stands open, so that one is chosen at least every half second.
 */
const longestGate = 500 - selectionTime;

/** Keeps the newest chosen frame for whoever is ready to look at it. */
export class TrafficLightFrameSource<Frame> {
  private readonly selector: FrameSelector<Frame>;
  private pending: SelectedFrame<Frame> | undefined;
  private wake: (() => void) | undefined;
  private isClosed = false;
  private lastSelection = performance.now();

  constructor(
    private readonly frames: CameraFrames<Frame>,
    public contentGate: ContentGate,
  ) {
    this.selector = frames.createSelector({
      maxWaitMs: selectionTime,
      frameRate: 12,
      selectFirstImmediately: true,
      // No frame is refused for motion: it only counts less.
      motionLimit: 4,
      weights: { motion: 0.35, exposure: 0.25, extra: 0.4 },
      frameFilter: (frame) => this.contentGateAccepts(frame),
      extraScorer: (frame) => frames.colorScore(frame),
    });
  }

  offer(frame: Frame) {
    if (this.isClosed) return;
    const selected = this.selector.offerFrame(frame, performance.now());
    if (!selected) return;
    this.lastSelection = performance.now();
    this.dropPending();
    this.pending = { frame: selected.frame, time: selected.extra };
    this.wake?.();
  }

  /** Waits for a chosen frame, which the caller gives back; nothing once the source is closed. */
  async next(): Promise<SelectedFrame<Frame> | undefined> {
    while (!this.isClosed && !this.pending) await new Promise<void>((resolve) => (this.wake = resolve));
    const { pending } = this;
    this.pending = undefined;
    return pending;
  }

  close() {
    this.isClosed = true;
    this.dropPending();
    this.selector.reset();
    this.wake?.();
  }

  private dropPending() {
    if (this.pending) this.frames.giveBack(this.pending.frame);
    this.pending = undefined;
  }

  private contentGateAccepts(frame: Frame) {
    const { isOn, threshold } = this.contentGate;
    return !isOn || this.frames.colorScore(frame) >= threshold || performance.now() - this.lastSelection >= longestGate;
  }
}
