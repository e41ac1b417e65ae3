import { useState, useSyncExternalStore } from "react";
import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { NavigationConfig } from "../../core/configuration/navigation-config.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { tellNotSaved } from "../../ui/pieces/snack-bar.ts";

type Change = Partial<NavigationConfig>;
export type EditedSettings = {
  readonly settings: NavigationConfig;
  /** Answers whether it was stored. */
  readonly change: (change: Change) => Promise<boolean>;
};

/**
 * The settings as they are stored, wherever they are changed, and the way to change some. What has just been chosen shows at
 * once; if it can't be stored, the user hears so and the old value is back.
 */
export function useNavigationSettings(config: ConfigManager): EditedSettings {
  const { announcer } = useUi();
  const stored = useSyncExternalStore(
    (listener) => config.watchConfigDomain("navigation", listener),
    () => config.getConfigDomain("navigation"),
  );
  const [pending, setPending] = useState<readonly Change[]>([]);
  const change = async (fields: Change) => {
    setPending((all) => [...all, fields]);
    try {
      await config.updateConfigDomain("navigation", fields);
      return true;
    } catch {
      tellNotSaved(announcer); // the configuration manager has logged why
      return false;
    } finally {
      setPending((all) => all.filter((one) => one !== fields));
    }
  };
  const settings = pending.reduce<NavigationConfig>((all, one) => ({ ...all, ...one }), stored);
  return { settings, change };
}
