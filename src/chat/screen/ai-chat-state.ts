import type { AppException } from "../../core/app-exception.ts";
import type { ConversationEvent } from "../../conversations/conversation-manager-v2.ts";
import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { PressPhase } from "../../agents/speaking/held-question.ts";
import type { ShownMessage } from "../messages/shown-message.ts";

export type AiChatState = {
  readonly isPageVisible: boolean;
  /** How often the user has come to the chat. A page over it is no way out of it. */
  readonly visits: number;
  readonly isKeyboardVisible: boolean;
  /** Oldest first: the newest, and as many before them as somebody has gone back to. */
  readonly messages: readonly ShownMessage[];
  /** `messages` are from the conversation, not only what has been said since the app was opened. */
  readonly isLoaded: boolean;
  readonly isLoadingMore: boolean;
  /** There may be older messages. */
  readonly hasMore: boolean;
  readonly isTextInputMode: boolean;
  /** How the press on "hold to talk" goes. */
  readonly press: PressPhase;
  /** What stands in the text field. */
  readonly draft: string;
  /** The first word of the answer has not come. */
  readonly isWaiting: boolean;
  readonly isProcessingAlbumImage: boolean;
  /** The user is being told, or the messages could not be loaded. */
  readonly error?: AppException | undefined;
};

/** A page that lies over the chat, another tab, or another app. From the page the user will come back to where they were. */
export type HiddenBy = "page" | "tab" | "app";

export type MessageEvent = Extract<ConversationEvent, { message: unknown }>;

export type AiChatEvent =
  | ConversationEvent
  | { type: "PageVisibilityChanged"; isVisible: true }
  | { type: "PageVisibilityChanged"; isVisible: false; hiddenBy: HiddenBy }
  | { type: "KeyboardVisibilityChanged"; isVisible: boolean }
  | { type: "LoadMoreMessages" | "ToggleInputMode" }
  | { type: "DraftChanged" | "SendTextMessage"; text: string }
  | { type: "StartVoiceRecording" }
  /** How far the finger is from where it came down, in CSS pixels. */
  | { type: "VoicePointerMoved"; distance: number }
  /** Cancelled when the finger was taken from the button, not lifted. */
  | { type: "StopVoiceRecording"; isCancelled: boolean }
  /** Somebody taps where they have to hold. */
  | { type: "HoldHintRequested" }
  | { type: "ChatErrorOccurred"; error: AppException }
  /** The message leaves the list once it is deleted. Whoever has asked gets the promise that it is. */
  | { type: "DeleteMessage"; message: ChatMessage; follow: (deletion: Promise<void>) => void }
  /** Nobody wants to wait any longer. */
  | { type: "WaitCancelled" };

export const initialChatState: AiChatState = {
  isPageVisible: false,
  visits: 0,
  isKeyboardVisible: false,
  messages: [],
  isLoaded: false,
  isLoadingMore: false,
  hasMore: true,
  isTextInputMode: false,
  press: "idle",
  draft: "",
  isWaiting: false,
  isProcessingAlbumImage: false,
};
