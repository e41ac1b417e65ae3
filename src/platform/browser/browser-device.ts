import type { Device, DeviceInformation } from "../phone/device.ts";

type UserAgentData = { getHighEntropyValues(hints: string[]): Promise<{ model?: string; platformVersion?: string }> };

export class BrowserDevice implements Device {
  readonly memory = (navigator as { deviceMemory?: number }).deviceMemory ?? 4;

  async packageInformation() {
    return { appName: "Kestrova", packageName: "com.kestrova.app", version: __APP_VERSION__, buildNumber: "1" };
  }

  async deviceInformation(): Promise<DeviceInformation> {
    const data = (navigator as { userAgentData?: UserAgentData }).userAgentData;
    const { model = "", platformVersion = "" } =
      (await data?.getHighEntropyValues(["model", "platformVersion"]).catch(() => undefined)) ?? {};
    const osVersion = platformVersion.split(".")[0] || (/Android (\d+)/.exec(navigator.userAgent)?.[1] ?? "14");
    return {
      manufacturer: "Android",
      brand: "Android",
      model: model || "Chrome",
      osVersion,
      sdkLevel: Number(osVersion) + 20,
    };
  }
}
