export type RecordingVadEvent =
  | { readonly type: "speechStart" }
  /**
   * `path`: the utterance as an AAC file, which belongs to whoever hears of it; absent when the recording keeps only the
   * whole. `duration` in milliseconds.
   */
  | { readonly type: "speechEnd"; readonly path?: string; readonly duration: number };

export const printRecordingVadEvent = (event: RecordingVadEvent) =>
  event.type === "speechStart"
    ? "RecordingVadEvent(speechStart)"
    : `RecordingVadEvent(speechEnd, path: ${event.path ?? "null"}, duration: ${event.duration})`;
