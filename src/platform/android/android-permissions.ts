import type { Permissions, PermissionStatus } from "../phone/permissions.ts";
import type { Host } from "./host.ts";

export function androidPermissions(host: Host): Permissions {
  const ask = <T>(method: string, kind?: string) => host.call<T>("host/permissions", method, { kind });
  return {
    status: (kind) => ask<PermissionStatus>("status", kind),
    request: (kind) => ask<PermissionStatus>("request", kind),
    openSettings: () => ask<boolean>("openSettings"),
  };
}
