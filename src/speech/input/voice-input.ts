import type { AppException } from "../../core/app-exception.ts";

/** `ready`: a start is under way; `check`: the user is speaking (only where the phone listens for speech). */
export type VoiceInputState = "ready" | "listening" | "check" | "stop";

/** `press`: the caller ends it. `vad`: it ends by itself once the user has stopped speaking, or when nobody speaks. */
export type VoiceInputMode = "press" | "vad";

export type VoiceInputConfig = {
  readonly mode: VoiceInputMode;
  /** Seconds to wait for the first speech. */
  readonly timeout?: number;
  /** Milliseconds to wait for more speech after an utterance. */
  readonly afterSpeech?: number;
  /** Utterances of fewer milliseconds are ignored. */
  readonly filter?: number;
  /** Only carried along: echo cancellation is always on. */
  readonly echoCancel: boolean;
};

export const pressConfig: VoiceInputConfig = { mode: "press", echoCancel: true };

export function printVoiceInputConfig({ mode, timeout, afterSpeech, filter, echoCancel }: VoiceInputConfig) {
  if (mode === "press") return "VoiceInputConfig.press()";
  return `VoiceInputConfig.vad(timeout: ${timeout}s, afterSpeech: ${afterSpeech}ms, filter: ${filter}ms, echoCancel: ${echoCancel})`;
}

/** Who started a voice input hears what becomes of it. */
export interface VoiceInputListener {
  onVoiceInputStateChanged(state: VoiceInputState): void;
  onRecognitionStarted(): void;
  /** Comes for each utterance, in the order in which they were spoken. */
  onRecognizedText(text: string): void;
  onRecognitionCompleted(): void;
  onVoiceInputError(error: AppException): void;
  /** Takes the whole recording in place of its text. The file is deleted when this has ended. */
  onFinalRecording?(path: string): Promise<void>;
  /** The input was thrown away, perhaps by somebody else: nothing more will come. */
  onVoiceInputDiscarded?(): void;
}
