import type { MethodChannels } from "../channels.ts";
import { Listeners } from "../listeners.ts";

type QuickAction = { intentName: string; actionId?: string; params?: Record<string, string> };

/** The app's own native side: links, launcher actions, volume keys, screen reader, monitor. */
export class SimulatedHost {
  private pendingLink: string | null;
  private pendingAction: QuickAction | string | null;
  private keys = new Listeners<unknown>();
  private readerChanges = new Listeners<unknown>();
  private isReaderOn = false;
  readonly readerSwitched = new Listeners<boolean>();
  /** Which volume keys the app keeps from changing the volume. */
  consumedKeys = { consumeVolumeUp: false, consumeVolumeDown: false };
  readonly monitorCalls: { method: string; args: unknown }[] = [];

  constructor(
    private readonly channels: MethodChannels,
    startedBy: { link: string | null; quickAction: string | null },
  ) {
    this.pendingLink = startedBy.link;
    this.pendingAction = startedBy.quickAction;
    const once = <T>(take: () => T | null, clear: () => void) => {
      const value = take();
      clear();
      return value;
    };
    channels.provide("com.kestrova.app/deep_link", {
      getPendingDeepLink: () =>
        once(
          () => this.pendingLink,
          () => (this.pendingLink = null),
        ),
      getPendingQuickAction: () =>
        once(
          () => this.pendingAction,
          () => (this.pendingAction = null),
        ),
    });
    channels.provide("com.kestrova.app/volume_key_control", {
      setConsumeSystemVolumeKeys: (keys: typeof this.consumedKeys) => void (this.consumedKeys = keys),
    });
    channels.provideEvents("com.kestrova.app/volume_key_events", (send) => this.keys.add(send));
    const record = (method: string) => (args: unknown) => void this.monitorCalls.push({ method, args });
    channels.provide("com.kestrova.app/monitor", {
      initializeNativeSdks: record("initializeNativeSdks"),
      updateUserId: record("updateUserId"),
      clearUserId: record("clearUserId"),
    });
    channels.provide("com.kestrova.app/accessibility_service", {
      isTalkBackEnabled: () => this.isReaderOn,
      isThirdPartyScreenReaderEnabled: () => false,
      getEnabledServiceIds: () => (this.isReaderOn ? ["talkback"] : []),
    });
    channels.provideEvents("com.kestrova.app/accessibility_service_events", (send) => this.readerChanges.add(send));
  }

  get isScreenReaderOn() {
    return this.isReaderOn;
  }

  setScreenReader(isOn: boolean) {
    this.isReaderOn = isOn;
    this.readerSwitched.tell(isOn);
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
