import type { MonitorKit, MonitorKitConfiguration } from "../phone/monitor-kit.ts";

/** Starts the interface. No report leaves the device: there is no service that takes them. */
export class BrowserMonitorKit implements MonitorKit {
  private isStarted = false;

  async start(_configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>) {
    if (this.isStarted) return;
    this.isStarted = true;
    await startUi();
  }

  startDelayed(configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>) {
    return this.start(configuration, startUi);
  }

  setDeviceId() {}
  setUserId() {}
  pageShown() {}
}
