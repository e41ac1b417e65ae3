import { useSyncExternalStore } from "react";
import type { CompassService } from "../../positioning/compass-service.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ToolTile } from "./tool-tile.tsx";

/** Shows the direction, and switches on that it is said at each turn. It alone is drawn anew when the user turns. */
export function HeadingTile({ compass }: { compass: CompassService }) {
  const { announcer } = useUi();
  const word = useSyncExternalStore(compass.onChange, () => compass.word);
  const isEnabled = useSyncExternalStore(compass.onChange, () => compass.isEnabled);
  const label = word ? `${word}，朝向` : "朝向";
  const toggle = () => {
    announcer.announce(isEnabled ? "朝向已关闭" : "朝向已开启");
    void compass.toggleCompass(true);
  };
  return (
    <ToolTile
      icon="compass"
      label={label}
      spokenLabel={`${label}，${isEnabled ? "已开启" : "已关闭"}`}
      isOn={isEnabled}
      onPress={toggle}
    />
  );
}
