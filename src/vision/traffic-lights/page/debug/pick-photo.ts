import type { PageOpener } from "../../../../core/page-route.ts";
import type { PhotoLibrary } from "../../../../platform/phone/photo-library.ts";
import type { DevicePermissions } from "../../../../ui/permissions/device-permissions.ts";
import { permissionRequestRoute } from "../../../../ui/permissions/permission-request-route.ts";

type PhotoSources = {
  readonly permissions: Pick<DevicePermissions, "status">;
  readonly pages: PageOpener;
  readonly photos: PhotoLibrary;
};

/** Lets the developer choose a photo, and asks for the permission before. Nothing when either is refused. */
export async function pickPhoto({ permissions, pages, photos }: PhotoSources) {
  const isAllowed = async () => ["granted", "limited"].includes(await permissions.status("photos"));
  if (!(await isAllowed())) {
    await pages.open(permissionRequestRoute, { permissions: ["photos"] });
    // A browser opens the album only just after a touch: then the button is pressed once more.
    if (!(await isAllowed()) || !photos.isReadyToPick) return undefined;
  }
  return photos.pick();
}
