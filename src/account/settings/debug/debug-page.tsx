import { useSyncExternalStore } from "react";
import type { DebugService } from "../../../core/debug-service.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { SwitchTile } from "../../../ui/pieces/switch-tile.tsx";

/** Switches diagnostic features on until the app ends. */
export function DebugPage({ debug }: { debug: DebugService }) {
  const isOn = useSyncExternalStore(debug.subscribe, () => debug.developerMode);
  return (
    <ScreenFrame title="🔧 调试功能">
      <SwitchTile
        title="开发者模式"
        description="运行时开关，不持久化；冷启动自动关闭"
        isOn={isOn}
        onChange={debug.setDeveloperMode}
      />
    </ScreenFrame>
  );
}
