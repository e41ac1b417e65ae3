import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { HumanMessage } from "../../conversations/messages/chat-message.ts";
import type { MotionManager } from "../../positioning/motion-manager.ts";
import type { TxtMachineOwner } from "../text/txt-machine-parts.ts";
import type { DocumentDetectionService } from "./document-detection-service.ts";
import type { SheetPhotoParts } from "./sheet-photos.ts";
import type { HintVoice } from "./spoken-hints.ts";
import type { StillnessWatch } from "./watch-stillness.ts";

export type DocTextItem = { readonly text: string; readonly confidence: number };

export type DocMachineParts = SheetPhotoParts & {
  readonly detection: Pick<DocumentDetectionService, "detectFromFrame">;
  readonly reader: {
    /** A reading that fails throws: no answer is not the same as no text. */
    recognizeDocumentText(path: string, signal: AbortSignal): Promise<readonly DocTextItem[]>;
  };
  readonly motion: StillnessWatch & Pick<MotionManager, "describeStabilityStatus">;
  readonly voice: HintVoice;
  readonly sounds: { playSound(event: "loading" | "bingo"): string; stopSound(id: string): unknown };
  readonly vibration: { mediumImpactFeedback(): Promise<unknown> };
  readonly photos: { moveFileToDirectory(category: "ocr", source: string): Promise<string | undefined> };
  readonly conversation: {
    addHumanMessage(message: HumanMessage): Promise<unknown>;
    sendAgentMessage(message: AgentMessage): Promise<unknown>;
  };
};

/** Whoever runs the machine. */
export interface DocMachineOwner<Task> extends TxtMachineOwner<Task> {
  /** Fires `returnFromReader` once the text has been heard. */
  onDocumentRead(lines: readonly string[], photoPath: string): void;
}
