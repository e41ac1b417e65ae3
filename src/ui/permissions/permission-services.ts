import { PreferenceStore } from "../../core/storage/preference-store.ts";
import type { ServiceRegistry } from "../../core/service-registry.ts";
import type { Platform } from "../../platform/platform.ts";
import { DevicePermissions } from "./device-permissions.ts";
import { PermissionRequestRecord } from "./permission-request-record.ts";

export function registerPermissionServices(registry: ServiceRegistry, { permissions, device }: Platform) {
  registry.registerLazySingleton(DevicePermissions, () => new DevicePermissions(permissions, device));
  registry.registerLazySingleton(PermissionRequestRecord, (get) => new PermissionRequestRecord(get(PreferenceStore)));
}
