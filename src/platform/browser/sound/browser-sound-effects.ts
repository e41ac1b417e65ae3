/*
 * Plays sound assets through one shared AudioContext, made at the first play and suspended after
 * five seconds without a sound. Each effect has its own source node and run number, while decoded
 * sounds and the count of plays are shared. A play counts from before its loading, and must be
 * counted down once, whether it completes, is stopped or fails.
 */
import type { Assets } from "../../phone/assets.ts";
import { PlatformError } from "../../channels.ts";
import { Listeners } from "../../listeners.ts";
import type { SoundEffect, SoundEffects } from "../../sound/sound-effects.ts";
import { hasBegun } from "./has-begun.ts";

/** An open sound output costs battery. */
const idleTime = 5000;

/** Plays through Web Audio, where a loop has no gap. */
export class BrowserSoundEffects implements SoundEffects {
  private context?: AudioContext;
  /**
   * Holds promises rather than buffers, so that two plays of one asset at the same time share a
   * single decoding.
   */
  private readonly decoded = new Map<string, Promise<AudioBuffer>>();
  private playing = 0;
  private closing?: ReturnType<typeof setTimeout>;

  constructor(private readonly assets: Assets) {
    // The browser opens its sound output for this in the background; the first AudioContext would hold up the page for it.
    new Audio(assets.url("assets/sounds/voice-input-start.aac")).load();
  }

  create(): SoundEffect {
    const completed = new Listeners<void>();
    let source: AudioBufferSourceNode | undefined;
    let isLooping = false;
    // Raised by each stop and each new play. A play that finds another number after loading has
    // been overtaken and stays silent.
    let run = 0;

    const stop = () => {
      run++;
      if (!source) return;
      // A stopped node fires its ended event too, which would count this play down twice and
      // report a stopped sound as completed.
      source.onended = null;
      source.stop();
      source = undefined;
      this.ended();
    };
    return {
      play: async (asset) => {
        stop();
        const current = run;
        this.playing++;
        // Done before the loading, or the output could be suspended while the sound is on its way.
        clearTimeout(this.closing);
        try {
          const context = await this.open();
          const buffer = await this.load(context, asset);
          // The stop that overtook this play found no source to count down, so it is done here.
          if (current !== run) return this.ended();
          const node = new AudioBufferSourceNode(context, { buffer, loop: isLooping });
          node.connect(context.destination);
          node.onended = () => {
            source = undefined;
            this.ended();
            completed.tell();
          };
          source = node;
          node.start();
        } catch (error) {
          this.ended();
          throw error;
        }
      },
      setLooping: async (looping) => {
        isLooping = looping;
        if (source) source.loop = looping;
      },
      stop: async () => stop(),
      release: async () => stop(),
      onCompleted: (listener) => completed.add(listener),
    };
  }

  private async open() {
    this.context ??= new AudioContext({ latencyHint: "interactive" });
    const { context } = this;
    if (!(await hasBegun(context))) {
      throw new PlatformError("SOUND_NOT_ALLOWED", "The browser plays sounds only after the first touch");
    }
    return context;
  }

  private ended() {
    this.playing--;
    if (this.playing > 0) return;
    clearTimeout(this.closing);
    this.closing = setTimeout(() => void this.context?.suspend(), idleTime);
  }

  private load(context: AudioContext, asset: string) {
    const known = this.decoded.get(asset);
    if (known) return known;
    const loading = this.assets.bytes(`assets/${asset}`).then(({ buffer }) => context.decodeAudioData(buffer));
    this.decoded.set(asset, loading);
    // A failed load is forgotten, so the next play tries again; this caller still gets the error.
    loading.catch(() => this.decoded.delete(asset));
    return loading;
  }
}
