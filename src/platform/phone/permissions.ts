export type PermissionType =
  "microphone" | "camera" | "photos" | "storage" | "locationWhenInUse" | "activityRecognition";

/** `denied`: not granted so far, may be asked for; `permanentlyDenied`: only the system settings can grant it. */
export type PermissionStatus = "granted" | "limited" | "denied" | "permanentlyDenied";

export interface Permissions {
  status(kind: PermissionType): Promise<PermissionStatus>;
  /** Asks the person and ends when they have answered. */
  request(kind: PermissionType): Promise<PermissionStatus>;
  /** Opens the app's page in the system settings; false when it can't be opened. */
  openSettings(): Promise<boolean>;
}
