import { Listeners } from "../listeners.ts";
import type { Permissions, PermissionStatus, PermissionType } from "../permissions.ts";

/** Says yes when asked, until the phone's owner decides otherwise. */
export class SimulatedPermissions implements Permissions {
  private answers = new Map<PermissionType, PermissionStatus>();
  private asked = new Set<PermissionType>();
  readonly settingsOpened = new Listeners<void>();

  /** "denied" stays askable, and each request is refused. */
  set(type: PermissionType, status: PermissionStatus) {
    this.answers.set(type, status);
    this.asked.add(type);
  }

  async status(type: PermissionType) {
    return this.asked.has(type) ? (this.answers.get(type) ?? "granted") : "denied";
  }

  async request(type: PermissionType) {
    this.asked.add(type);
    return this.status(type);
  }

  async openSettings() {
    this.settingsOpened.tell();
    return true;
  }
}
