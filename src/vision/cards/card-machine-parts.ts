import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import type { HumanMessage } from "../../conversations/messages/chat-message.ts";
import type { ImageSaverService } from "../../conversations/photos/image-saver-service.ts";
import type { AppException } from "../../core/app-exception.ts";
import type { Shown } from "../../core/shown.ts";
import type { DocumentDetectionService } from "../documents/document-detection-service.ts";
import type { DocumentQuad } from "../documents/document-quad.ts";
import type { HintVoice } from "../documents/spoken-hints.ts";
import type { StillnessWatch } from "../documents/watch-stillness.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";
import type { CardPhotoParts } from "./card-photos.ts";
import type { ImageInterpretationService } from "./image-interpretation-service.ts";

export type CardMachineParts = CardPhotoParts & {
  readonly detection: Pick<DocumentDetectionService, "detectFromFrame">;
  readonly motion: StillnessWatch;
  readonly voice: HintVoice;
  readonly sounds: { playSound(event: "bingo"): unknown };
  readonly vibration: { mediumImpactFeedback(): Promise<unknown> };
  readonly album: Pick<ImageSaverService, "saveImageFile">;
  readonly interpretation: Pick<ImageInterpretationService, "interpretImage">;
  readonly conversation: {
    addHumanMessage(message: HumanMessage): Promise<unknown>;
    /** The reply is read aloud while that is shown. */
    sendAgentMessage(message: AgentMessage, shown: Shown): Promise<unknown>;
    /** Takes a reply back that has no text, and answers false. */
    endReply(message: AgentMessage): Promise<boolean>;
    sessionId(): Promise<string>;
  };
  /** Is the page before the user? Else what goes on does so in silence. */
  readonly shown: Shown;
};

/** Whoever runs the machine. It waits for none of these. */
export interface CardMachineOwner {
  /** No outlines are told once, and not again. */
  onDetectStatus(quads: readonly DocumentQuad[], status: DetectStatus): void;
  /** The photo has been taken. */
  onProcessingStarted(): void;
  /** The photo came to nothing, and the card is looked for again. */
  onProcessingFailed(): void;
  onCardSaved(path: string): void;
  /** What stands on the card is about to be told. */
  onReply(reply: AgentMessage): void;
  /** All is done; the machine ends by itself. */
  onCaptured(path: string): void;
  /** Something did not succeed, though the work goes on: to be said. */
  onTrouble(text: string): void;
  /** The machine waits in `error` for its exit. */
  onError(error: AppException): void;
}
