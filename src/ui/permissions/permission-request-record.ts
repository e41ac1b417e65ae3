import * as z from "zod/mini";
import { localTimeText } from "../../core/language/timestamp-texts.ts";
import type { PreferenceStore } from "../../core/storage/preference-store.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

const key = "permission_requested";

const requestTimes = z.record(z.string(), z.string());

/** Remembers which permissions the user has been asked for, and when. */
export class PermissionRequestRecord {
  private loading?: Promise<Record<string, string>>;

  constructor(private readonly preferences: PreferenceStore) {}

  async recordPermissionRequest(name: string) {
    const requests = await this.load();
    requests[name] = localTimeText();
    // Nobody is refused the camera because the phone has no room for a note.
    await this.preferences
      .set(key, JSON.stringify(requests))
      .catch((error: unknown) => print(() => `PermissionRequestRecord: 保存失败: ${printed(error)}`));
  }

  async wasPermissionRequested(name: string) {
    return Object.hasOwn(await this.load(), name);
  }

  private load() {
    this.loading ??= this.read().catch((error: unknown) => {
      delete this.loading;
      throw error;
    });
    return this.loading;
  }

  private async read() {
    const text = await this.preferences.getText(key);
    try {
      return requestTimes.parse(JSON.parse(text ?? "{}"));
    } catch {
      return {};
    }
  }
}
