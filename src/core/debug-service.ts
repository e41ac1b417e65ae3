import { Listeners } from "../platform/listeners.ts";

/** A switch for diagnostic features. Never stored: each start begins with it off. */
export class DebugService {
  developerMode = false;
  private changes = new Listeners<void>();

  setDeveloperMode = (isOn: boolean) => {
    if (isOn === this.developerMode) return;
    this.developerMode = isOn;
    this.changes.tell();
  };

  subscribe = (listener: () => void) => this.changes.add(listener);
}
