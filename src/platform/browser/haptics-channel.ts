import { PlatformError, type MethodChannels } from "../channels.ts";

export type Impact = "light" | "medium" | "heavy";
const impactLengths: Record<Impact, number> = { light: 15, medium: 30, heavy: 60 };

export function provideHaptics(channels: MethodChannels) {
  channels.provide("native_haptics", {
    impactFeedback: ({ style }: { style: Impact }) => vibrate(impactLengths[style]),
    continuousVibration: ({ duration }: { duration: number }) => vibrate(duration),
    workingFeedback: () => vibrate([20, 60, 20]),
  });
}

/** A browser that can't vibrate has no such function; one that was not touched yet refuses. */
function vibrate(pattern: number | number[]) {
  if (!navigator.vibrate?.(pattern)) throw new PlatformError("VIBRATION_REFUSED", "The browser did not vibrate");
}
