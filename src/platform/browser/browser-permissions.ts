import type { Permissions, PermissionStatus, PermissionType } from "../phone/permissions.ts";
import { stopTracks } from "./camera/camera-media.ts";

const queryNames: Partial<Record<PermissionType, string>> = {
  microphone: "microphone",
  camera: "camera",
  locationWhenInUse: "geolocation",
};

/** The browser's own permissions. Pictures come through its file chooser and motion needs none, so those are granted. */
export class BrowserPermissions implements Permissions {
  async status(type: PermissionType): Promise<PermissionStatus> {
    const name = queryNames[type];
    if (!name) return "granted";
    try {
      const { state } = await navigator.permissions.query({ name: name as PermissionName });
      // A browser asks again only after "prompt"; a refusal is changed in its settings.
      return state === "granted" ? "granted" : state === "denied" ? "permanentlyDenied" : "denied";
    } catch {
      return "denied";
    }
  }

  async request(type: PermissionType) {
    const status = await this.status(type);
    if (status !== "denied") return status;
    await (type === "locationWhenInUse" ? askForLocation() : askForMedia(type === "camera" ? "video" : "audio"));
    return this.status(type);
  }

  /** No page can open the browser's settings. */
  async openSettings() {
    return false;
  }
}

function askForLocation() {
  return new Promise<void>((resolve) =>
    navigator.geolocation.getCurrentPosition(
      () => resolve(),
      () => resolve(),
    ),
  );
}

async function askForMedia(kind: "audio" | "video") {
  try {
    stopTracks(await navigator.mediaDevices.getUserMedia({ [kind]: true }));
  } catch {
    // The answer is read from the status.
  }
}
