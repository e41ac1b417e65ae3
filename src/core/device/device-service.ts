import type { Device } from "../../platform/phone/device.ts";
import type { SecureStore } from "../../platform/stores/secure-store.ts";
import type { PreferenceStore } from "../storage/preference-store.ts";
import { print } from "../print.ts";
import { printed } from "../printed-form.ts";

const deviceIdKey = "device_service_device_id";
/** Earlier versions kept the id in the clear. */
const legacyDeviceIdKey = "device_uuid";

const tellFailure = (error: unknown) => print(() => `❌ DeviceService: 读取/生成设备ID失败: ${printed(error)}`);

/** What the app tells others of the device it runs on. */
export class DeviceService {
  private reading?: Promise<string>;
  private migrating?: Promise<void>;

  constructor(
    private readonly device: Device,
    private readonly secureStore: SecureStore,
    private readonly preferences: PreferenceStore,
  ) {}

  migrateLegacyDeviceId() {
    this.migrating ??= this.moveLegacyDeviceId().catch((error: unknown) =>
      print(() => `⚠️ DeviceService: 迁移检查失败: ${printed(error)}`),
    );
    return this.migrating;
  }

  private async moveLegacyDeviceId() {
    const legacy = await this.preferences.getText(legacyDeviceIdKey);
    if (legacy === undefined) return;
    try {
      if ((await this.secureStore.read(deviceIdKey)) === undefined) await this.secureStore.write(deviceIdKey, legacy);
    } catch (error) {
      await this.secureStore.delete(deviceIdKey).catch(() => {});
      throw error;
    } finally {
      await this.preferences.remove(legacyDeviceIdKey);
    }
  }

  /** One stable id. Where it can't be stored, it holds until the app ends; where none can be read, for one call. */
  getDeviceId(): Promise<string> {
    this.reading ??= this.readOrMakeDeviceId().catch((error: unknown) => {
      tellFailure(error);
      delete this.reading;
      return crypto.randomUUID();
    });
    return this.reading;
  }

  private async readOrMakeDeviceId() {
    await this.migrateLegacyDeviceId();
    const stored = await this.secureStore.read(deviceIdKey);
    if (stored) return stored;
    const made = crypto.randomUUID();
    // A phone takes seconds to make the key for its first secret, and the first screen waits for this id.
    this.secureStore.write(deviceIdKey, made).catch(tellFailure);
    return made;
  }

  /** Manufacturer and model, at most 100 characters. */
  async getDeviceModel() {
    const { manufacturer, model } = await this.device.deviceInformation();
    return `${manufacturer} ${model}`.trim().slice(0, 100);
  }

  getPackageInfo() {
    return this.device.packageInformation();
  }

  async getOsVersion() {
    return (await this.device.deviceInformation()).osVersion;
  }
}
