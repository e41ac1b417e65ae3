/** Reads text in pictures. */
export class OCRService {}
