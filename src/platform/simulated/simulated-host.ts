import type { MethodChannels } from "../channels.ts";
import { Listeners } from "../listeners.ts";

type QuickAction = { intentName: string; actionId?: string; params?: Record<string, string> };

/** The app's own native side: links, launcher actions, volume keys, screen reader, monitor. */
export class SimulatedHost {
  private keys = new Listeners<unknown>();
  private readerChanges = new Listeners<unknown>();
  private isReaderOn = false;

  constructor(
    private readonly channels: MethodChannels,
    startedBy: { link: string | null; quickAction: string | null },
  ) {
    let { link, quickAction } = startedBy;
    channels.provide("com.kestrova.app/deep_link", {
      getPendingDeepLink: () => {
        const started = link;
        link = null;
        return started;
      },
      getPendingQuickAction: () => {
        const started = quickAction;
        quickAction = null;
        return started;
      },
    });
    channels.provide("com.kestrova.app/volume_key_control", { setConsumeSystemVolumeKeys: () => null });
    channels.provideEvents("com.kestrova.app/volume_key_events", (send) => this.keys.add(send));
    channels.provide("com.kestrova.app/monitor", {
      initializeNativeSdks: () => null,
      updateUserId: () => null,
      clearUserId: () => null,
    });
    channels.provide("com.kestrova.app/accessibility_service", {
      isTalkBackEnabled: () => this.isReaderOn,
      isThirdPartyScreenReaderEnabled: () => false,
      getEnabledServiceIds: () => (this.isReaderOn ? ["talkback"] : []),
    });
    channels.provideEvents("com.kestrova.app/accessibility_service_events", (send) => this.readerChanges.add(send));
  }

  setScreenReader(isOn: boolean) {
    this.isReaderOn = isOn;
    this.readerChanges.tell({
      talkBackEnabled: isOn,
      thirdPartyScreenReaderEnabled: false,
      source: "talkback",
      serviceIds: isOn ? ["talkback"] : [],
    });
  }

  pressVolumeKey(key: "up" | "down") {
    this.keys.tell({ type: key, timestamp: Date.now() });
  }

  /** A link opened while the app runs. */
  openLink(link: string) {
    this.channels.callApp("com.kestrova.app/deep_link", "onDeepLink", link);
  }

  /** An entry of the launcher's menu of the app. */
  openQuickAction(action: QuickAction | string) {
    this.channels.callApp("com.kestrova.app/deep_link", "onQuickAction", action);
  }
}
