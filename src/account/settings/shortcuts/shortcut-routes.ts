import type { ShakeActionSetting, ShortcutConfig } from "../../../core/configuration/shortcut-config.ts";
import { pageRoute } from "../../../core/page-route.ts";

/** What a shake does. Closes with the choice. */
export const shakeActionRoute = pageRoute<{ current: ShakeActionSetting }, ShakeActionSetting>("/shake-action");

export type VolumeKeyActions = Pick<ShortcutConfig, "recognitionVolumeUpAction" | "recognitionVolumeDownAction">;

/** What the volume keys do on the recognition screen. */
export const volumeKeyActionsRoute = pageRoute<VolumeKeyActions>("/volume-key-actions");
