import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { PlaceRow } from "./place-row.tsx";
import styles from "./search-page.module.css";
import type { SearchState } from "./search-state.ts";
import { shortAddress } from "./short-address.ts";

/** Stays with a place wherever it stands in the list. */
export const placeKeyOf = ({ id, location }: Pick<PoiResult, "id" | "location">) =>
  id || `${location.latitude},${location.longitude}`;

type SearchResultsProps = {
  state: SearchState;
  userCity: string | undefined;
  onChoose: (place: PoiResult) => unknown;
  onLead?: (place: PoiResult) => unknown;
  onMore: () => void;
};

export function SearchResults({ state, userCity, onChoose, onLead, onMore }: SearchResultsProps) {
  const { results, recent, hasMore, isLoadingMore } = state;
  return (
    <>
      <ul>
        {results.map((place) => (
          <li key={placeKeyOf(place)}>
            <PlaceRow
              placeKey={placeKeyOf(place)}
              name={place.name}
              distance={place.distance}
              address={shortAddress(place.address, place.city, userCity)}
              isRecent={recent.has(place)}
              onPress={() => onChoose(place)}
              onLead={onLead && (() => onLead(place))}
            />
          </li>
        ))}
      </ul>
      {hasMore && (
        // The same button while it loads: else the reader's focus would go with it.
        <PushButton className={styles["more"]!} onPress={onMore}>
          {isLoadingMore ? "加载中..." : "查看更多搜索结果"}
        </PushButton>
      )}
    </>
  );
}
