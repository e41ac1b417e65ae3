import { Button } from "react-aria-components";
import { Icon, type IconName } from "../icons/icon.tsx";
import styles from "./map-button.module.css";

type MapButtonProps = { icon: IconName; label: string; onPress: () => void };

/** A round button that lies on a map. */
export const MapButton = ({ icon, label, onPress }: MapButtonProps) => (
  <Button className={styles["button"]!} aria-label={label} onPress={onPress}>
    <Icon name={icon} />
  </Button>
);

/** Brings the user, or their way, back into view, and has it said where they are. */
export const OwnPlaceButton = ({ onPress }: { onPress: () => void }) => (
  <MapButton icon="location" label="我的位置" onPress={onPress} />
);
