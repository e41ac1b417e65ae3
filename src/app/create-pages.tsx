import type { GetService } from "../core/service-registry.ts";
import type { Platform } from "../platform/platform.ts";
import { createPageTable } from "../ui/modules/create-page-table.ts";
import { FeatureModules } from "../ui/modules/feature-modules.ts";
import { featurePage } from "../ui/modules/feature-module.ts";
import { NetworkErrorPage } from "../ui/network/network-error-page.tsx";
import { networkErrorRoute } from "../ui/network/network-error-route.ts";
import type { PageTable } from "../ui/pages/page-stack-view.tsx";
import { DevicePermissions } from "../ui/permissions/device-permissions.ts";
import { PermissionRequestPage } from "../ui/permissions/permission-request-page.tsx";
import { permissionRequestRoute } from "../ui/permissions/permission-request-route.ts";
import { createAppHome } from "./create-app-home.tsx";

/** Every page: those that all features open, which are always there, and the features' own. */
export function createPages(get: GetService, platform: Platform): PageTable {
  const shared = [
    featurePage(networkErrorRoute, NetworkErrorPage),
    featurePage(permissionRequestRoute, (props) => (
      <PermissionRequestPage {...props} devicePermissions={get(DevicePermissions)} />
    )),
  ];
  const pages = {
    ...Object.fromEntries(shared.map(({ name, Page }) => [name, Page])),
    ...createPageTable(get(FeatureModules)),
  };
  return { "/main": createAppHome(get, platform, pages), ...pages };
}
