import type { DocumentDetector } from "./document-detector.ts";

export class AndroidDocumentDetector implements DocumentDetector {
  readonly name = "AndroidDocumentDetector";
}
