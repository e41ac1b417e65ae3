import { useSyncExternalStore } from "react";
import type { DebugService } from "../../../core/debug-service.ts";
import { settings } from "../../../core/settings.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../../ui/controls/switch-tile.tsx";
import { serviceAddressRoute } from "../../service-address/service-address-route.ts";
import { SettingsRow } from "../settings-row.tsx";

/** Switches diagnostic features on until the app ends. */
export function DebugPage({ debug }: { debug: DebugService }) {
  const { pages } = useUi();
  const isOn = useSyncExternalStore(debug.subscribe, () => debug.developerMode);
  return (
    <ScreenFrame title="🔧 调试功能">
      <SwitchTile
        title="开发者模式"
        description="运行时开关，不持久化；冷启动自动关闭"
        isOn={isOn}
        onChange={debug.setDeveloperMode}
      />
      {settings.isForDesk && (
        <SettingsRow
          label="服务地址"
          value={settings.webBaseUrl}
          onPress={() => void pages.open(serviceAddressRoute)}
        />
      )}
    </ScreenFrame>
  );
}
