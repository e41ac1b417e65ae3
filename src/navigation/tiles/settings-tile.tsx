import { useUi } from "../../ui/pages/page-context.ts";
import { navigationSettingsRoute } from "../settings/settings-route.ts";
import { ToolTile } from "./tool-tile.tsx";

export function SettingsTile() {
  const { pages } = useUi();
  const open = () => void pages.open(navigationSettingsRoute);
  return <ToolTile icon="settings" label="导航设置" spokenLabel="导航设置" onPress={open} />;
}
