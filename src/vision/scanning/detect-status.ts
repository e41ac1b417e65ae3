/** How far the reader has got with what lies under the camera: text, a document or a card. */
export type DetectStatus = "none" | "detected" | "recognizing" | "confirmed";
