import type { MonitorKit, MonitorKitConfiguration } from "../phone/monitor-kit.ts";

/** Starts the interface. No report leaves the device: there is no service that takes them. */
export class BrowserMonitorKit implements MonitorKit {
  private isStarted = false;
  deviceId = "";
  userId = "";
  pages: string[] = [];

  async start(configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>) {
    if (this.isStarted) return;
    this.isStarted = true;
    this.userId = configuration.userId;
    await startUi();
  }

  startDelayed(configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>) {
    return this.start(configuration, startUi);
  }

  setDeviceId(deviceId: string) {
    this.deviceId = deviceId;
  }

  setUserId(userId: string) {
    this.userId = userId;
  }

  pageShown(name: string) {
    this.pages = [...this.pages.slice(-99), name];
  }
}
