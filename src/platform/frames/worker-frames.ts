import type { CameraFrame, CameraFrames, FrameExposure, FrameListener } from "../camera.ts";
import { Listeners } from "../listeners.ts";
import { FunctionWorker } from "../workers/function-worker.ts";
import { playFilm } from "./film-of.ts";
import type { FrameMeasure } from "./frame-measures.ts";
import type { FrameFunctions, FrameNews } from "./frames.worker.ts";

/** The camera that is open. */
export type FilmSource = { readonly track: MediaStreamVideoTrack; exposure(): FrameExposure };

const callLimit = 30_000;
const lookInterval = 500;
/** So often there was no new frame, and the camera counts as silent. */
const silenceLooks = { first: 12, longest: 48 };
/** A page that hands over to another one keeps the worker. */
const restDelay = 2000;

/** The page's side of the camera's worker. */
export class WorkerFrames implements CameraFrames {
  private readonly worker = new FunctionWorker<FrameFunctions>("The camera's worker", () => this.start(), {
    limit: callLimit,
    onNews: (news: FrameNews) => this.hear(news),
  });
  private readonly listeners = new Listeners<CameraFrame>();
  /** What each listener has asked for. */
  private readonly measures = new Set<{ readonly wanted: readonly FrameMeasure[] }>();
  private readonly silence = new Listeners<void>();
  private source: FilmSource | undefined;
  private stopFilm: (() => void) | undefined;
  private isPulling = false;
  private ports = 0;
  private kept = new Set<object>();
  private emptyLooks = 0;
  /** Twice as many after each silence, until a frame comes: a camera that is only slow mustn't be opened anew for ever. */
  private mostEmptyLooks = silenceLooks.first;
  private looks: ReturnType<typeof setInterval> | undefined;
  private rest: ReturnType<typeof setTimeout> | undefined;

  /** Nothing is left of frames, ports and the worker. */
  get isAtRest() {
    return !this.worker.isRunning;
  }

  /** Who wants frames gets them from this camera now, or waits for the next one. */
  show(source: FilmSource | undefined) {
    this.end();
    this.source = source;
    this.adjust();
  }

  onFrame(hear: FrameListener, measures: readonly FrameMeasure[] = []) {
    const leave = this.listeners.add(hear);
    const entry = { wanted: measures };
    this.measures.add(entry);
    this.listenersChanged();
    return () => {
      leave();
      if (this.measures.delete(entry)) this.listenersChanged();
    };
  }

  connect() {
    const { port1, port2 } = new MessageChannel();
    clearTimeout(this.rest);
    this.worker
      .with({ transfer: [port1] })
      .connect(port1)
      .catch(showsAsSilence);
    this.ports++;
    return port2;
  }

  async keep(id: number) {
    if (!this.worker.isRunning) return undefined;
    const { kept } = this;
    const hold = {};
    kept.add(hold);
    const giveBack = () => {
      if (!kept.delete(hold) || kept !== this.kept) return;
      this.worker.call.giveBack(id).catch(showsAsSilence);
      this.adjust();
    };
    if (await this.worker.call.keep(id).catch(() => false)) return giveBack;
    kept.delete(hold);
    this.adjust();
    return undefined;
  }

  toJpeg(id: number) {
    return this.worker.call.toJpeg(id);
  }

  readonly onSilence = this.silence.add;

  private start() {
    // What an earlier worker had is gone.
    this.ports = 0;
    this.kept = new Set();
    this.isPulling = false;
    // It knows no listeners yet. Engines come back to it by themselves.
    queueMicrotask(() => this.listenersChanged());
    return new Worker(new URL("./frames.worker.ts", import.meta.url), { type: "module" });
  }

  private hear(news: FrameNews) {
    if ("frame" in news) {
      this.emptyLooks = 0;
      this.mostEmptyLooks = silenceLooks.first;
      if (this.listeners.size > 0 && this.source) this.listeners.tell({ ...news.frame, ...this.source.exposure() });
      return;
    }
    if ("isPulling" in news) this.isPulling = news.isPulling;
    else this.ports--;
    this.adjust();
  }

  private listenersChanged() {
    if (this.listeners.size > 0 || this.worker.isRunning) this.tellListeners();
    this.adjust();
  }

  private tellListeners() {
    const measures = new Set([...this.measures].flatMap(({ wanted }) => wanted));
    this.worker.call.listen(this.listeners.size > 0 ? [...measures] : undefined).catch(showsAsSilence);
  }

  /** The film runs while somebody wants it, and the worker lives while somebody needs it. */
  private adjust() {
    const isWanted = this.listeners.size > 0 || this.isPulling;
    if (!isWanted) this.end();
    // A track that has ended belongs to a camera that is just being opened anew.
    else if (this.source?.track.readyState === "live" && !this.stopFilm) this.begin(this.source);
    clearTimeout(this.rest);
    if (isWanted || this.ports > 0 || this.kept.size > 0) return;
    this.rest = setTimeout(() => this.worker.end(), restDelay);
  }

  private begin({ track }: FilmSource) {
    this.emptyLooks = 0;
    this.stopFilm = playFilm(track, {
      takeFrames: (frames) => {
        // The worker may still have to start, and that is not the camera's silence.
        this.emptyLooks = -Infinity;
        const film = this.worker.with({ transfer: [frames] }).film(frames);
        film.then(
          () => (this.emptyLooks = 0),
          () => (this.emptyLooks = this.mostEmptyLooks),
        );
      },
      takePicture: (picture) => this.worker.with({ transfer: [picture] }).show(picture),
    });
    this.looks = setInterval(() => {
      if (++this.emptyLooks < this.mostEmptyLooks) return;
      this.emptyLooks = 0;
      this.mostEmptyLooks = Math.min(2 * this.mostEmptyLooks, silenceLooks.longest);
      this.silence.tell();
    }, lookInterval);
  }

  private end() {
    clearInterval(this.looks);
    if (!this.stopFilm) return;
    this.stopFilm();
    this.stopFilm = undefined;
    if (this.worker.isRunning) this.worker.call.stop().catch(showsAsSilence);
  }
}

/** A worker that fails sends no frames, and that is watched. */
const showsAsSilence = () => {};
