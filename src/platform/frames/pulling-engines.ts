import { watchOtherEnd } from "../workers/watch-other-end.ts";
import type { FramePicture, FrameRequest, PullAnswer, PullMessage } from "./frame-request.ts";

type Engine = {
  readonly port: MessagePort;
  readonly waiting: Map<number, FrameRequest>;
  /** The last frame that it got. */
  seen: number;
};

export type Pull = FrameRequest & {
  readonly answer: (picture: FramePicture) => void;
  readonly fail: (error: unknown) => void;
};

type EnginesWatch = {
  /** There is something to do. */
  readonly onPull: () => void;
  readonly onPulling: (isPulling: boolean) => void;
  readonly onGone: () => void;
};

/** An engine that pulls a few times a second goes on with the same film. */
const longestPause = 2000;

/** Those who look through the camera. Each gets a frame when it asks, never one that it has seen, and never a queue of them. */
export class PullingEngines {
  /** The one that has waited longest comes first. */
  private readonly engines = new Set<Engine>();
  private isPulling = false;
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly watch: EnginesWatch) {}

  connect(port: MessagePort) {
    const engine: Engine = { port, waiting: new Map(), seen: 0 };
    this.engines.add(engine);
    const stopWatching = watchOtherEnd(port, () => {
      stopWatching();
      port.close();
      this.engines.delete(engine);
      this.rest();
      this.watch.onGone();
    });
    port.onmessage = ({ data }: MessageEvent<PullMessage>) => {
      if ("calledOff" in data) {
        engine.waiting.delete(data.calledOff);
        this.rest();
      } else if ("pull" in data) {
        engine.waiting.set(data.pull, data.request);
        if (data.request.id === undefined) this.tellPulling(true);
        this.watch.onPull();
      }
    };
  }

  /** Whose turn it is; without a new frame only who wants a kept one. */
  next(newest: number | undefined): Pull | undefined {
    for (const engine of this.engines) {
      for (const [pull, request] of engine.waiting) {
        if (request.id === undefined && (newest === undefined || newest <= engine.seen)) continue;
        return this.take(engine, pull, request, newest);
      }
    }
    return undefined;
  }

  private take(engine: Engine, pull: number, request: FrameRequest, newest: number | undefined): Pull {
    if (request.id === undefined) engine.seen = newest!;
    engine.waiting.delete(pull);
    this.engines.delete(engine);
    this.engines.add(engine);
    this.rest();
    const send = (answer: PullAnswer, transfer: Transferable[] = []) => engine.port.postMessage(answer, transfer);
    return {
      ...request,
      answer: (picture) => send({ pull, picture }, [picture.pixels.buffer]),
      fail: (error) => {
        const { name, message } = error as Error;
        send({ pull, error: { name, message } });
      },
    };
  }

  private rest() {
    clearTimeout(this.pause);
    if (!this.isPulling || [...this.engines].some(({ waiting }) => waiting.size > 0)) return;
    this.pause = setTimeout(() => this.tellPulling(false), this.engines.size === 0 ? 0 : longestPause);
  }

  private tellPulling(isPulling: boolean) {
    clearTimeout(this.pause);
    if (isPulling === this.isPulling) return;
    this.isPulling = isPulling;
    this.watch.onPulling(isPulling);
  }
}
