import type { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { HybridSearch, type SearchSurroundings } from "./hybrid-search.ts";

/** The place that somebody means who says a name. */
export async function findPlace(
  map: Pick<AmapNativeService, "searchInputTips" | "searchPOI">,
  name: string,
  surroundings: SearchSurroundings,
) {
  const search = new HybridSearch(map);
  const [first] = (await search.search(name, surroundings)).results;
  return first ?? (await search.loadMore([], 2)).results[0];
}
