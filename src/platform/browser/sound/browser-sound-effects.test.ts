/*
 * Checks that the idle timer of BrowserSoundEffects does not silence a sound that is still
 * loading. Only the timeout functions are faked, so the test moves the idle time by hand.
 */
import { afterEach, expect, test, vi } from "vitest";
import { BrowserSoundEffects } from "./browser-sound-effects.ts";
import { WebAssets } from "../web-assets.ts";

afterEach(() => void vi.useRealTimers());

test("a sound that is still loading when the idle output would be shut is heard", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const assets = new WebAssets("/");
  const effects = new BrowserSoundEffects(assets);
  const start = (asset: string) => {
    const effect = effects.create();
    const ended = new Promise<void>((resolve) => effect.onCompleted(resolve));
    return { begun: effect.play(asset), ended };
  };
  await start("sounds/voice-input-start.aac").ended;

  const loading = Promise.withResolvers<void>();
  const bytes = assets.bytes.bind(assets);
  assets.bytes = (key) => loading.promise.then(() => bytes(key));
  // The output has been idle for most of its time when the next sound comes.
  vi.advanceTimersByTime(4000);
  // The first sound's end set a timer for 5000 ms. This play comes at 4000 and its bytes only at
  // 8000, so a timer left running would strike during the loading.
  const second = start("sounds/shot.mp3");
  await vi.advanceTimersByTimeAsync(4000);
  loading.resolve();
  await expect(second.ended).resolves.toBeUndefined();
});
