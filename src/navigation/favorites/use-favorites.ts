import { useEffect, useState } from "react";
import type { FavoritePlace } from "../places/favorite-place.ts";
import type { NavigationDataService } from "../places/navigation-data-service.ts";

/** The user's favourites, as they are now; nothing until they are known. */
export function useFavorites(data: NavigationDataService) {
  const [favorites, setFavorites] = useState<readonly FavoritePlace[]>();
  useEffect(() => {
    const leave = data.onFavorites(setFavorites);
    let isHere = true;
    void data.loadFavoritePlaces().then((all) => isHere && setFavorites(all));
    return () => {
      isHere = false;
      leave();
    };
  }, [data]);
  return favorites;
}
