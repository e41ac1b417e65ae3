import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import type { FavoritePlace } from "../places/favorite-place.ts";
import type { SearchHistoryItem } from "../places/search-history-item.ts";
import { RecentPlaces } from "./recent-places.ts";

export type SearchState = {
  /** What the list answers, or will. */
  readonly query: string;
  /** In the order in which they are shown; no place twice. */
  readonly results: readonly PoiResult[];
  readonly isLoading: boolean;
  /** Something was typed, and the user may go on typing. */
  readonly isInputPending: boolean;
  readonly isLoadingMore: boolean;
  readonly hasMore: boolean;
  readonly sortByDistance: boolean;
  readonly history: readonly SearchHistoryItem[];
  readonly favorites: readonly FavoritePlace[];
  readonly errorMessage?: string | undefined;
  /** Where the search looks; everywhere when it isn't known. */
  readonly city?: string | undefined;
  readonly voiceText: string;
  readonly recent: RecentPlaces;
  /** Where the reader goes now, to a place or to the sentence that stands there instead: a new object for each move. */
  readonly landing?: { readonly place?: PoiResult | undefined } | undefined;
  /** What the page has to say now: a new object each time. */
  readonly news?: { readonly text: string } | undefined;
};

export const firstSearchState: SearchState = {
  query: "",
  results: [],
  hasMore: false,
  sortByDistance: false,
  history: [],
  favorites: [],
  voiceText: "",
  isLoading: false,
  isInputPending: false,
  isLoadingMore: false,
  recent: new RecentPlaces(),
};

/** The sentence in place of a list without places. */
export const nothingFound = "未找到相关地点";

export type SearchEvent =
  | { type: "started" }
  /** While letters become a word (`isComposing`) nothing is looked for. */
  | { type: "queryChanged"; text: string; isComposing?: boolean }
  /** Wants an answer to this now, and the reader on it; `isCounted` first says how many places there are. */
  | { type: "submitted"; keyword: string; isCounted?: boolean }
  | { type: "nearbyRequested"; keyword: string }
  | { type: "loadMoreRequested" }
  | { type: "sortToggled" }
  | { type: "cleared" }
  | { type: "historyCleared" }
  | { type: "voiceTextShown"; text: string };
