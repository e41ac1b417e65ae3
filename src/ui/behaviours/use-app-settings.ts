import { useUi } from "../pages/page-context.ts";
import { showSnackBar } from "../pieces/snack-bar.ts";

/** The way to the app's page in the system settings. Where nothing can open it, the person hears what to do. */
export function useAppSettings() {
  const { announcer, platform } = useUi();
  return async () => {
    const isOpen = await platform.permissions.openSettings().catch(() => false);
    if (!isOpen) showSnackBar(announcer, "打不开系统设置，请您自己到设置里允许");
  };
}
