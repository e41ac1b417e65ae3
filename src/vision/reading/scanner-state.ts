import type { AppException } from "../../core/app-exception.ts";
import type { TextBoxOverlay } from "../text/txt-machine-parts.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";

export type ScannerState = {
  readonly type:
    | "Idle"
    | "Scanning"
    | "RecognitionInProgress"
    | "StopInProgress"
    /** The text of a document is open. */
    | "Reading"
    /** The user is being told. */
    | "Error";
  readonly isVisible: boolean;
  /** What was found in the live picture. */
  readonly blocks: readonly TextBoxOverlay[];
  readonly status: DetectStatus;
};

export type ScannerEvent =
  | { type: "VisibilityChanged"; visible: boolean }
  | { type: "Tapped" | "CameraLost" | "BeginRecognition" | "EndRecognition" | "ScanCompleted" }
  | { type: "Detected"; blocks: ScannerState["blocks"]; status: DetectStatus }
  /** `onClosed` also comes when it can't be shown now. */
  | { type: "ShowResult"; lines: readonly string[]; imagePath: string; onClosed: () => void }
  | { type: "ErrorOccurred"; error: AppException };
