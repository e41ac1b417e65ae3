import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { placeOfFavorite, type FavoritePlace } from "../places/favorite-place.ts";
import styles from "./travel-screen.module.css";

type FavoriteButtonsProps = { favorites: readonly FavoritePlace[]; onChoose: (place: PoiResult) => void };

/** The places that the user has put first. */
export function FavoriteButtons({ favorites, onChoose }: FavoriteButtonsProps) {
  if (favorites.length === 0) return null;
  return (
    <div className={styles["favorites"]}>
      {favorites.slice(0, 3).map((favorite) => (
        <PushButton key={favorite.id} onPress={() => onChoose(placeOfFavorite(favorite, "收藏地点"))}>
          {favorite.name}
        </PushButton>
      ))}
    </div>
  );
}
