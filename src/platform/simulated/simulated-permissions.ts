import type { Permissions, PermissionStatus, PermissionType } from "../phone/permissions.ts";
import type { Preferences } from "../stores/preferences.ts";

const storeKey = "simulated_phone_permissions";

/** Says yes when asked, until the phone's owner decides otherwise. */
export class SimulatedPermissions implements Permissions {
  private answers = new Map<PermissionType, PermissionStatus>();
  private store: Preferences | undefined;
  /** How often the app has led to the system settings; the desk then shows its own. */
  settingsOpenings = 0;

  /** A phone that is started again knows what was answered. */
  keepIn(store: Preferences) {
    this.store = store;
    this.answers = new Map(JSON.parse(String(store.get(storeKey) ?? "[]")) as [PermissionType, PermissionStatus][]);
  }

  /** "denied" stays askable, and each request is refused. */
  set(type: PermissionType, status: PermissionStatus) {
    this.answers.set(type, status);
    this.store?.set(storeKey, JSON.stringify([...this.answers])).catch(() => {}); // on a full phone
  }

  async status(type: PermissionType) {
    return this.answerTo(type);
  }

  answerTo(type: PermissionType) {
    return this.answers.get(type) ?? "denied";
  }

  async request(type: PermissionType) {
    if (!this.answers.has(type)) this.set(type, "granted");
    return this.status(type);
  }

  async openSettings() {
    this.settingsOpenings++;
    return true;
  }
}
