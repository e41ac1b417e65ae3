import type { ConfigManager } from "../../core/configuration/config-manager.ts";
import type { VolumeKeyActionSetting } from "../../core/configuration/shortcut-config.ts";
import type { ShortcutHandle, ShortcutRegistry, ShortcutTrigger } from "../../core/shortcuts/shortcut-registry.ts";
import { log } from "./recognition-log.ts";

/** The volume keys as the user has set them for the recognition tab. */
export class RecognitionVolumeKeys {
  private handles: ShortcutHandle[] = [];

  constructor(
    private readonly shortcuts: ShortcutRegistry,
    private readonly config: ConfigManager,
    private readonly perform: (action: VolumeKeyActionSetting) => void | Promise<void>,
  ) {}

  /** Takes them, or takes them again when the settings have changed. */
  register() {
    this.release();
    const { recognitionVolumeUpAction: up, recognitionVolumeDownAction: down } =
      this.config.getConfigDomain("shortcut");
    if (up !== "none") this.take("volumeUp", up);
    if (down !== "none") this.take("volumeDown", down);
    log(() => `音量键策略 up=${up} down=${down}`);
  }

  release() {
    for (const handle of this.handles.splice(0)) handle.release();
  }

  private take(trigger: ShortcutTrigger, action: VolumeKeyActionSetting) {
    this.handles.push(this.shortcuts.pushShortcutHandler(() => this.perform(action), trigger));
  }
}
