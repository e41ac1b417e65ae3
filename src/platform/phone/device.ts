export type PackageInformation = { appName: string; packageName: string; version: string; buildNumber: string };

export type DeviceInformation = {
  manufacturer: string;
  brand: string;
  model: string;
  osVersion: string;
  sdkLevel: number;
};

export interface Device {
  /** In gigabytes, as far as it is known: more than 8 are told as 8. */
  readonly memory: number;
  packageInformation(): Promise<PackageInformation>;
  deviceInformation(): Promise<DeviceInformation>;
}
