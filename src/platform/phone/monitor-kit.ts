export type MonitorKitConfiguration = {
  appId: string;
  appKey: string;
  packageName: string;
  appVersion: string;
  buildNumber: string;
  environment: string;
  deviceId: string;
  userId: string;
};

/** Crash and performance reports. Both starts run `startUi`, once per process. */
export interface MonitorKit {
  start(configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>): Promise<void>;
  /** Runs the interface and holds all reports back. */
  startDelayed(configuration: MonitorKitConfiguration, startUi: () => void | Promise<void>): Promise<void>;
  setDeviceId(deviceId: string): void;
  setUserId(userId: string): void;
  pageShown(name: string): void;
}
