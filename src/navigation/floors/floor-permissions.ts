import type { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import type { PermissionTextOverride } from "../../ui/permissions/permission-catalogue.ts";
import { permissionRequestRoute } from "../../ui/permissions/permission-request-route.ts";
import type { FloorsInFront } from "./floors-in-front.ts";

const kinds = {
  activityRecognition: {
    key: "floorDetectionMotion",
    text: {
      title: "楼层检测传感器权限",
      reason: "访问运动传感器来检测电梯楼层变化，提供自动楼层检测提醒。",
    },
  },
  location: {
    key: "floorDetectionLocation",
    text: { title: "定位权限", reason: "用于自动匹配你所在的建筑，免去手动选择。" },
  },
} as const;

type FloorPermission = keyof typeof kinds;

/** Asks for what the floors need, each by itself only once in the life of the app. */
export class FloorPermissions {
  private isAsking = false;

  constructor(
    private readonly floors: FloorsInFront,
    private readonly record: PermissionRequestRecord,
  ) {}

  wasAsked(permission: FloorPermission) {
    return this.record.wasPermissionRequested(kinds[permission].key);
  }

  /** Ends when the user has gone on. False when nothing was asked. */
  async askOnce(permission: FloorPermission, text: PermissionTextOverride = kinds[permission].text) {
    if (this.isAsking || (await this.wasAsked(permission)) || this.isAsking) return false;
    this.isAsking = true;
    try {
      await this.record.recordPermissionRequest(kinds[permission].key);
      await this.floors.open(permissionRequestRoute, {
        permissions: [permission],
        overrides: { [permission]: text },
      });
      return true;
    } finally {
      this.isAsking = false;
    }
  }
}
