import { serviceKey } from "../../core/service-registry.ts";

/** Finds the sheet of paper in a picture. */
export interface DocumentDetector {
  readonly name: string;
}

export const documentDetectorKey = serviceKey<DocumentDetector>("DocumentDetector");
