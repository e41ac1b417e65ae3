import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { HumanMessage } from "../../conversations/messages/chat-message.ts";
import type { AppException } from "../../core/app-exception.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { MotionManager } from "../../positioning/motion-manager.ts";
import type { SpeechEndListener } from "../../speech/output/device-speech-synthesizer.ts";
import type { SpeechUtterance } from "../../speech/output/speech-utterance.ts";
import type { TakePictureOptions } from "../camera/photo-options.ts";
import type { DetectStatus } from "../reading/detect-status.ts";
import type { DocumentDetectionService } from "./document-detection-service.ts";
import type { DocumentQuad } from "./document-quad.ts";

export type DocTextItem = { readonly text: string; readonly confidence: number };

export interface DocumentReader {
  /** A reading that fails throws: no answer is not the same as no text. */
  recognizeDocumentText(path: string, signal: AbortSignal): Promise<readonly DocTextItem[]>;
}

export interface PhotoCamera {
  waitForInitialization(): Promise<boolean>;
  initializeCamera(): Promise<unknown>;
  /** The photo's path; nothing while the camera has something else to do. */
  takePicture(options: TakePictureOptions): Promise<string | undefined>;
}

export type DocMachineParts = {
  readonly detection: Pick<DocumentDetectionService, "detectFromFrame" | "detectFromFile" | "cropDocument">;
  readonly camera: PhotoCamera;
  readonly reader: DocumentReader;
  readonly motion: Pick<
    MotionManager,
    | "checkUserAccelerometer"
    | "updateMotionThresholds"
    | "setStableDurationRequirement"
    | "configureStabilityHistory"
    | "resetStability"
    | "startMotionMonitoring"
    | "stopMotionMonitoring"
    | "isDeviceStill"
    | "isStableLongEnough"
    | "describeStabilityStatus"
  >;
  readonly voice: {
    enqueuePlayItem(utterance: SpeechUtterance, onEnded?: SpeechEndListener): void;
    stopAndClearQueue(): Promise<unknown>;
  };
  readonly sounds: { playSound(event: "loading" | "bingo"): string; stopSound(id: string): unknown };
  readonly vibration: { mediumImpactFeedback(): Promise<unknown> };
  readonly files: Pick<Files, "temporaryDirectory" | "delete">;
  readonly photos: { moveFileToDirectory(category: "ocr", source: string): Promise<string | undefined> };
  readonly conversation: {
    addHumanMessage(message: HumanMessage): Promise<unknown>;
    sendAgentMessage(message: AgentMessage): Promise<unknown>;
  };
};

/** Whoever runs the machine. None of these may wait. */
export interface DocMachineOwner<Task> {
  /** No outlines are told once, and not again. */
  onBlocksDetected(quads: readonly DocumentQuad[], status: DetectStatus): void;
  onRecognitionStarted(): void;
  /** Once for each start, also when the scan was ended meanwhile. */
  onRecognitionEnded(): void;
  /** Fires `returnFromReader` once the text has been heard. */
  onDocumentRead(lines: readonly string[], photoPath: string): void;
  /** The machine waits in `error` for its exit. */
  onError(error: AppException): void;
  /** The scan has ended; the machine is free for the next one. */
  onScanCompleted(task: Task | undefined): void;
}
