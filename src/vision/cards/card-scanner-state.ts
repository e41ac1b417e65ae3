import type { AppException } from "../../core/app-exception.ts";
import type { DocumentQuad } from "../documents/document-quad.ts";
import type { DetectStatus } from "../scanning/detect-status.ts";

export type CardScannerState = {
  readonly isVisible: boolean;
  /** The card in the live picture. */
  readonly blocks: readonly DocumentQuad[];
  readonly status: DetectStatus;
} & (
  | { readonly type: "Idle" | "Scanning" }
  /** The photo has been taken. Until all is done the user can't leave the page. */
  | { readonly type: "Processing" }
  /** The user is being told. */
  | { readonly type: "Error"; readonly exception: AppException }
  | {
      readonly type: "PermissionRequired";
      /** The user has refused before, and is no longer asked by the app itself. */
      readonly alreadyRequested: boolean;
      /** As the user knows them. */
      readonly missing: readonly string[];
    }
);

export type CardScannerEvent =
  | { type: "PageVisibilityChanged"; isVisible: boolean }
  | { type: "ToggleScan" | "ProcessingStarted" | "ProcessingFailed" }
  | { type: "DetectStatusUpdated"; blocks: readonly DocumentQuad[]; status: DetectStatus }
  | { type: "CardSaved" | "CaptureCompleted"; path: string }
  | { type: "ErrorOccurred"; exception: AppException };
