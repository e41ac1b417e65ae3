import { useId } from "react";
import { Button } from "react-aria-components";
import { formatRouteDistance } from "../../positioning/spoken-measures.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import type { FavoritePlace } from "../places/favorite-place.ts";
import styles from "./favorite-places-screen.module.css";

type FavoriteRowProps = {
  favorite: FavoritePlace;
  /** In metres, if it is known where the user is. */
  distance: number | undefined;
  onLead: () => void;
  onMore: () => void;
};

export function FavoriteRow({ favorite: { id, name, address }, distance, onLead, onMore }: FavoriteRowProps) {
  const nameId = useId();
  const away = distance === undefined ? "" : formatRouteDistance(distance);
  return (
    <li className={styles["row"]}>
      {/* The screen reader is led here when the row has moved. */}
      <div className={styles["place"]} data-favorite={id} tabIndex={-1}>
        <p className="visually-hidden">{[name, away, address].filter(Boolean).join("，")}</p>
        <div aria-hidden>
          <p id={nameId} className={styles["name"]}>
            {name}
          </p>
          <p className={styles["where"]}>
            {away && <strong>{away}</strong>} {address}
          </p>
        </div>
      </div>
      <Button className={styles["way"]!} aria-describedby={nameId} onPress={onLead}>
        路线
      </Button>
      <Button className={styles["more"]!} aria-label="更多操作" aria-describedby={nameId} onPress={onMore}>
        <Icon name="more" />
      </Button>
    </li>
  );
}
