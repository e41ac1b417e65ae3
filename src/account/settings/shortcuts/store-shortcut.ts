import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import type { ShortcutConfig } from "../../../core/configuration/shortcut-config.ts";

/** False when the choice could not be stored: everything then stays as it was. */
export async function storeShortcut(config: ConfigManager, change: Partial<ShortcutConfig>) {
  try {
    await config.updateConfigDomain("shortcut", change);
    return true;
  } catch {
    return false; // the configuration manager has logged why
  }
}
