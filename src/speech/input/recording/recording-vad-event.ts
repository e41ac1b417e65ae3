export type RecordingVadEvent =
  | { readonly type: "speechStart" }
  /** The microphone has brought some, which is still to be judged. */
  | { readonly type: "sound" }
  /** So much sound has been listened to since the start, in milliseconds. */
  | { readonly type: "judged"; readonly until: number }
  /** The microphone was taken away. */
  | { readonly type: "lost" }
  /** Nobody can tell speech from silence. */
  | { readonly type: "failed"; readonly error: unknown }
  /**
   * `path`: the utterance as an AAC file, which belongs to whoever hears of it; absent when the recording keeps only the
   * whole. `duration` in milliseconds.
   */
  | { readonly type: "speechEnd"; readonly path?: string; readonly duration: number };

export const printRecordingVadEvent = (event: RecordingVadEvent) =>
  event.type !== "speechEnd"
    ? `RecordingVadEvent(${event.type})`
    : `RecordingVadEvent(speechEnd, path: ${event.path ?? "null"}, duration: ${event.duration})`;
