import type { MethodChannels } from "../../channels.ts";
import type { SoundEffects } from "../../sound/sound-effects.ts";

/** Plays the microphone's cues. "waitUntilFinished" holds the answer back until the sound has ended. */
export function provideSystemSounds(channels: MethodChannels, effects: SoundEffects) {
  const endings = new Set<() => void>();
  channels.provide("system_sound", {
    play: async ({ asset, waitUntilFinished }: { asset: string; waitUntilFinished: boolean }) => {
      const effect = effects.create();
      const { promise: ended, resolve } = Promise.withResolvers<void>();
      const end = () => {
        endings.delete(end);
        void effect.release();
        resolve();
      };
      endings.add(end);
      effect.onCompleted(end);
      try {
        await effect.play(asset.replace(/^assets\//, ""));
      } catch (error) {
        end();
        throw error;
      }
      if (waitUntilFinished) await ended;
    },
    dispose: () => {
      for (const end of [...endings]) end();
    },
  });
}
