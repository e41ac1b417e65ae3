import { pageRoute } from "../../core/page-route.ts";
import type { PermissionTextOverride, PermissionType } from "./permission-catalogue.ts";

export type PermissionRequest = {
  /** In the order in which they are asked for. */
  readonly permissions: readonly PermissionType[];
  /** "需要以下权限才能继续使用", unless it says otherwise. */
  readonly title?: string;
  readonly overrides?: Readonly<Partial<Record<PermissionType, PermissionTextOverride>>>;
};

/** Asks for what a feature needs. It ends when the page has closed: whoever opened it checks again. */
export const permissionRequestRoute = pageRoute<PermissionRequest>("/permission-request");
