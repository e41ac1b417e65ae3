export type PackageInformation = { appName: string; packageName: string; version: string; buildNumber: string };

export type DeviceInformation = {
  manufacturer: string;
  brand: string;
  model: string;
  osVersion: string;
  sdkLevel: number;
};

export interface Device {
  packageInformation(): Promise<PackageInformation>;
  deviceInformation(): Promise<DeviceInformation>;
}
