/*
 * Passes each call on to a real sound effect and keeps a log entry for each start, whose state
 * follows what becomes of the sound.
 */
import type { SoundEffect, SoundEffects } from "../../sound/sound-effects.ts";

export type StartedSound = { asset: string; state: "playing" | "done" | "stopped" | "failed" };

/** Plays sounds for real and remembers each one that was started. */
export class SimulatedSounds implements SoundEffects {
  readonly started: StartedSound[] = [];

  constructor(private readonly real: SoundEffects) {}

  create(): SoundEffect {
    const effect = this.real.create();
    let entry: StartedSound | undefined;
    const endAs = (state: StartedSound["state"]) => {
      // Only a playing entry can end, so a stop or release after the sound is done leaves "done"
      // standing.
      if (entry?.state === "playing") entry.state = state;
    };
    effect.onCompleted(() => endAs("done"));
    return {
      ...effect,
      play: async (asset) => {
        endAs("stopped");
        // Held apart from `entry`, which may already belong to a later sound when this one fails.
        const started: StartedSound = { asset, state: "playing" };
        this.started.push(started);
        entry = started;
        await effect.play(asset).catch((error: unknown) => {
          started.state = "failed";
          throw error;
        });
      },
      stop: () => {
        endAs("stopped");
        return effect.stop();
      },
      release: () => {
        endAs("stopped");
        return effect.release();
      },
    };
  }
}
