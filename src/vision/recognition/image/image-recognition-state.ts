/** `look`: the question goes with a new photo. `more`: it is about the last one. */
export type RecordingIntent = "look" | "more";

export type ImageRecognitionState = {
  readonly isPageVisible: boolean;
  /** The last photo can still be asked about. */
  readonly canFollowUp: boolean;
  /** What has been told of the last photo. None of it stands there for another one. */
  readonly description: string;
} & (
  | { readonly type: "ImageRecognitionIdle" }
  | { readonly type: "ImageRecognitionCapturing" }
  /** The service was asked, and its answer comes or is read aloud. */
  | { readonly type: "ImageRecognitionDescribing" }
  | { readonly type: "ImageRecognitionRecording"; readonly intent: RecordingIntent; readonly isInCancelZone: boolean }
  | { readonly type: "ImageRecognitionRecognizingSpeech"; readonly intent: RecordingIntent }
  /** The user is being told. */
  | { readonly type: "ImageRecognitionError" }
);

/** The next state; what every state has stays as it was unless it is named. */
export type ImageRecognitionChange<State = ImageRecognitionState> = State extends unknown
  ? Omit<State, "isPageVisible" | "canFollowUp" | "description"> &
      Partial<Pick<ImageRecognitionState, "isPageVisible" | "canFollowUp" | "description">>
  : never;

export type ImageRecognitionEvent =
  | { type: "CaptureRequested" }
  /** From outside the page, perhaps while the camera is still starting. */
  | { type: "AutoCaptureRequested"; question?: string | undefined }
  | { type: "RecordingStarted"; intent: RecordingIntent }
  /** Where the finger is, in CSS pixels from where it came down. */
  | { type: "RecordingPointerMoved"; x: number; y: number }
  /** `RecordingCancelled`: the finger was taken from the button, not lifted. */
  | { type: "RecordingEnded" | "RecordingCancelled" }
  /** Somebody taps where they have to hold. */
  | { type: "HoldHintRequested" }
  /** Nobody wants to wait any longer. */
  | { type: "WaitCancelled" }
  | { type: "ImagePageVisibilityChanged"; isVisible: boolean };

/** Nothing has been heard yet of what was asked for. */
export const isWaitingForText = ({ type, description }: ImageRecognitionState) =>
  type === "ImageRecognitionDescribing" && description === "";
