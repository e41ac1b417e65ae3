import { useSyncExternalStore } from "react";
import { Button } from "react-aria-components";
import type { CompassService } from "../../positioning/compass-service.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi } from "../../ui/pages/page-context.ts";
import styles from "./heading-tile.module.css";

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
    <Button
      className={styles["tile"]!}
      aria-label={`${label}，${isEnabled ? "已开启" : "已关闭"}`}
      data-on={isEnabled || undefined}
      onPress={toggle}
    >
      <Icon name="compass" />
      <span aria-hidden="true">{label}</span>
    </Button>
  );
}
