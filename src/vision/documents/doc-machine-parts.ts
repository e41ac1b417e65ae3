import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { HumanMessage } from "../../conversations/messages/chat-message.ts";
import type { AppException } from "../../core/app-exception.ts";
import type { Files } from "../../platform/stores/files.ts";
import type { MotionManager } from "../../positioning/motion-manager.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";
import type { DocumentDetectionService } from "./document-detection-service.ts";
import type { DocumentQuad } from "./document-quad.ts";
import type { PhotoCamera } from "./sheet-photos.ts";
import type { HintVoice } from "./spoken-hints.ts";
import type { StillnessWatch } from "./watch-stillness.ts";

export type DocTextItem = { readonly text: string; readonly confidence: number };

export interface DocumentReader {
  /** A reading that fails throws: no answer is not the same as no text. */
  recognizeDocumentText(path: string, signal: AbortSignal): Promise<readonly DocTextItem[]>;
}

export type DocMachineParts = {
  readonly detection: Pick<DocumentDetectionService, "detectFromFrame" | "detectFromFile" | "cropDocument">;
  readonly camera: PhotoCamera;
  readonly reader: DocumentReader;
  readonly motion: StillnessWatch & Pick<MotionManager, "describeStabilityStatus">;
  readonly voice: HintVoice;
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
