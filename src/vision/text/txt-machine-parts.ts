import type { AppException } from "../../core/app-exception.ts";
import type { MotionManager } from "../../positioning/motion-manager.ts";
import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import type { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import type { ImageSelector } from "../images/image-selector.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";
import type { LiveTextReader } from "./live-text-reader.ts";
import type { BlockCorners } from "./ocr-text-block.ts";

export type TxtMachineParts = {
  readonly reader: Pick<LiveTextReader, "initialize" | "recognizeText">;
  readonly selector: Pick<ImageSelector, "offerFrame" | "reset">;
  readonly motion: Pick<
    MotionManager,
    | "checkUserAccelerometer"
    | "isStillSince"
    | "updateMotionThresholds"
    | "configureStabilityHistory"
    | "resetStability"
    | "startMotionMonitoring"
    | "stopMotionMonitoring"
  >;
  /** The machine's own: it falls silent with each exit. */
  readonly voice: Pick<DeviceSpeechSynthesizer, "enqueuePlayItem" | "stopAndClearQueue">;
  readonly sounds: Pick<SoundPlayer, "playSound">;
};

export type TextBoxOverlay = BlockCorners & { readonly area: number };

/** Whoever runs the machine. It waits for none of these. */
export interface TxtMachineOwner<Task> {
  onBlocksDetected(boxes: readonly TextBoxOverlay[], status: DetectStatus): void;
  onRecognitionStarted(): void;
  /** Once for each start, also when the scan was ended meanwhile. */
  onRecognitionEnded(): void;
  /** The scan has ended; the next one may be started from here. */
  onScanCompleted(task: Task | undefined): void;
  /** The machine waits in `error` for its exit, which may be fired from here. */
  onError(error: AppException): void;
}
