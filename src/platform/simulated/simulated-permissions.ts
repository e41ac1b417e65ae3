import type { Permissions, PermissionStatus, PermissionType } from "../phone/permissions.ts";

/** Says yes when asked, until the phone's owner decides otherwise. */
export class SimulatedPermissions implements Permissions {
  private answers = new Map<PermissionType, PermissionStatus>();
  private keep = () => {};
  /** How often the app has led to the system settings; the desk then shows its own. */
  settingsOpenings = 0;

  /** A phone that is started again knows what was answered, also when that was just before. */
  keepUnder(key: string) {
    this.answers = new Map(JSON.parse(localStorage.getItem(key) ?? "[]") as [PermissionType, PermissionStatus][]);
    this.keep = () => localStorage.setItem(key, JSON.stringify([...this.answers]));
  }

  /** "denied" stays askable, and each request is refused. */
  set(type: PermissionType, status: PermissionStatus) {
    this.answers.set(type, status);
    this.keep();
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
