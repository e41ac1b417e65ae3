import type { PermissionType as PlatformPermission } from "../../platform/phone/permissions.ts";
import type { IconName } from "../icons/icon-drawings.ts";

export type PermissionType = "camera" | "microphone" | "photos" | "location" | "activityRecognition";

export type PermissionEntry = {
  /** What the phone calls it. Photos differ from phone to phone: see `DevicePermissions`. */
  readonly platformPermission: PlatformPermission;
  readonly title: string;
  readonly reason: string;
  readonly icon: IconName;
};

/** Other texts for one purpose. */
export type PermissionTextOverride = Partial<Pick<PermissionEntry, "title" | "reason" | "icon">>;

/** Every permission that the app asks for, and why. */
export const permissionCatalogue: Readonly<Record<PermissionType, PermissionEntry>> = {
  camera: {
    platformPermission: "camera",
    title: "相机权限",
    reason: "拍摄照片用于识别物体、文字和场景。",
    icon: "camera",
  },
  microphone: {
    platformPermission: "microphone",
    title: "麦克风权限",
    reason: "录音用于语音输入。",
    icon: "microphone",
  },
  photos: {
    platformPermission: "photos",
    title: "相册权限",
    reason: "保存拍摄的图片到相册。",
    icon: "photo-library",
  },
  location: {
    platformPermission: "locationWhenInUse",
    title: "定位权限",
    reason: "提供导航和周边搜索服务，需要精确位置。",
    icon: "location",
  },
  activityRecognition: {
    platformPermission: "activityRecognition",
    title: "运动与健身权限",
    reason: "访问运动传感器来提供更准确的导航与定位服务。",
    icon: "walk",
  },
};
