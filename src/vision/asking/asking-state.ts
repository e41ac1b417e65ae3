import type { AppException } from "../../core/app-exception.ts";

/** Each page knows the phases of its own work and those of asking. */
export type AskingState = {
  readonly isPageVisible: boolean;
  /** The question that holds until the next one. */
  readonly prompt: string | undefined;
  /** More can be asked about the last photo, on the page that shows … */
  readonly canFollowUp: boolean;
  /** … what was told of it. None of that stands there for another photo. */
  readonly description: string;
} & AskingPhase;

/** `look`: the question goes with a new photo. `more`: it is about the last one. */
export type RecordingIntent = "look" | "more";

export type AskingPhase =
  | { readonly type: "Idle" }
  /** The picture is held, and the user speaks. */
  | { readonly type: "Recording"; readonly intent: RecordingIntent; readonly isCancelling: boolean }
  | { readonly type: "Recognizing" }
  /** Photo by photo: it is taken, the answer is awaited, and then read aloud. */
  | { readonly type: "Capturing" | "Interpreting" | "AiSpeaking" }
  /** Without end, until it is stopped. */
  | { readonly type: "Exploring" | "Stopping" }
  /** The user is being told. */
  | { readonly type: "Error"; readonly error: AppException };

export type AskingEvent =
  | { type: "PageVisibilityChanged"; isVisible: boolean }
  | { type: "Tapped" | "BackPressed" }
  /** From outside the page, perhaps while the camera is still starting. */
  | { type: "AutoCaptureRequested"; question?: string | undefined }
  /** To `look`, unless it says otherwise. */
  | { type: "LongPressStarted"; intent?: RecordingIntent }
  /** Somebody taps where they have to hold. */
  | { type: "HoldHintRequested" }
  | { type: "QuestionTyped"; text: string }
  /** Where the finger is, in CSS pixels from where it came down. */
  | { type: "LongPressMoved"; x: number; y: number }
  /** Cancelled when the finger was taken from the picture, not lifted. */
  | { type: "LongPressEnded"; isCancelled: boolean };
