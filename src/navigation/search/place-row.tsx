import { Button } from "react-aria-components";
import { formatRouteDistance } from "../../positioning/spoken-measures.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { WholeWords } from "../../ui/pieces/whole-words.tsx";
import styles from "./place-row.module.css";

type PlaceRowProps = {
  /** By which the page finds it again. */
  placeKey: string;
  name: string;
  /** In metres; where the user stands it isn't said. */
  distance: number | undefined;
  address: string;
  isRecent?: boolean;
  onPress: () => void;
  /** Where a way can begin: another button beside it. */
  onLead?: (() => void) | undefined;
};

/** A place in a list: one button, which says all that stands on it, and perhaps one to go there. */
export function PlaceRow({ placeKey, name, distance = 0, address, isRecent = false, ...actions }: PlaceRowProps) {
  const { onPress, onLead } = actions;
  const away = distance >= 1 ? formatRouteDistance(distance) : "";
  const label = [name, away, address, isRecent && "最近浏览"].filter(Boolean).join("，");
  const row = (
    <Button className={styles["row"]!} data-place={placeKey} aria-label={label} onPress={onPress}>
      <span aria-hidden className={styles["name"]}>
        <WholeWords>{name}</WholeWords>
      </span>
      {isRecent && (
        <span aria-hidden className={styles["badge"]}>
          最近浏览
        </span>
      )}
      <span aria-hidden className={styles["where"]}>
        {away && <strong>{away}</strong>} {address}
      </span>
      <Icon name="chevron-right" size={18} />
    </Button>
  );
  if (!onLead) return row;
  return (
    <div className={styles["line"]}>
      {row}
      <Button className={styles["way"]!} onPress={onLead}>
        路线
      </Button>
    </div>
  );
}
