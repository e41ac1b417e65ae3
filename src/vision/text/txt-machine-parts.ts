import type { AppException } from "../../core/app-exception.ts";
import type { SpeechEndListener } from "../../speech/output/device-speech-synthesizer.ts";
import type { SpeechUtterance } from "../../speech/output/speech-utterance.ts";
import type { DetectStatus } from "../reading/detect-status.ts";
import type { OcrPoint, OcrTextBlock } from "./ocr-text-block.ts";

/** What the page knows of a camera's frame: no pixels. */
export type FrameNotice = {
  readonly id: number;
  /** When the camera showed it, in milliseconds since the epoch. */
  readonly time: number;
};

/** The engine. A reading that fails throws: no answer is not the same as no text. */
export interface TextReader {
  /** Loads what it needs; false when that can't be had. */
  initialize(): Promise<boolean>;
  recognizeText(frame: FrameNotice, signal: AbortSignal): Promise<readonly OcrTextBlock[]>;
}

/** Now and then gives the best of the latest frames, and keeps it readable. */
export interface FrameSelector {
  offerFrame(frame: FrameNotice, extra: undefined): { readonly frame: FrameNotice } | undefined;
  reset(): void;
}

/** Tells the frame selector how the phone is held. */
export interface MotionWatch {
  /** May take a second. */
  checkUserAccelerometer(): Promise<boolean>;
  updateMotionThresholds(
    rotation: number,
    others: { readonly linearJitter: number; readonly fastRotation: number },
  ): void;
  configureStabilityHistory(): void;
  resetStability(): void;
  startMotionMonitoring(): void;
  stopMotionMonitoring(): void;
}

export interface ReadingVoice {
  enqueuePlayItem(utterance: SpeechUtterance, onEnded?: SpeechEndListener): void;
  /** Whatever is queued after this call, also without waiting for it, is spoken. */
  stopAndClearQueue(): Promise<unknown>;
}

export interface ReadingSounds {
  playSound(sound: "bingo"): unknown;
}

export type TxtMachineParts = {
  readonly reader: TextReader;
  readonly selector: FrameSelector;
  readonly motion: MotionWatch;
  readonly voice: ReadingVoice;
  readonly sounds: ReadingSounds;
};

export type TextBoxOverlay = {
  readonly topLeft: OcrPoint;
  readonly topRight: OcrPoint;
  readonly bottomLeft: OcrPoint;
  readonly bottomRight: OcrPoint;
  readonly area: number;
};

/** Whoever runs the machine. None of these may wait. */
export interface TxtMachineOwner<Task> {
  onBlocksDetected(boxes: readonly TextBoxOverlay[], status: DetectStatus): void;
  onRecognitionStarted(): void;
  /** Once for each start, also when the scan was ended meanwhile. */
  onRecognitionEnded(): void;
  /** The scan has ended; the machine is free for the next one. */
  onScanCompleted(task: Task | undefined): void;
  /** The machine waits in `error` for its exit. */
  onError(error: AppException): void;
}
