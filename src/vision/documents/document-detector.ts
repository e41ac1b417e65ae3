import { serviceKey } from "../../core/service-registry.ts";
import type { DocumentDetectionResult } from "./document-corners.ts";
import type { DocumentQuad } from "./document-quad.ts";

/** Finds the sheet of paper or the card in a picture. */
export interface DocumentDetector {
  /** Gets it ready; answers whether it is. After a failure the next call tries again. */
  initialise(): Promise<boolean>;
  readonly isAvailable: boolean;
  /** From now on it follows the live picture. */
  enable(): void;
  disable(): void;
  /** The newest answer for the live picture. */
  detectCameraFrame(): readonly DocumentDetectionResult[];
  /** The corners belong to the photo as it is shown, upright. */
  detectFile(path: string): Promise<DocumentQuad[]>;
}

export const documentDetectorKey = serviceKey<DocumentDetector>("DocumentDetector");
