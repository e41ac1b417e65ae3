import * as z from "zod/mini";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { mapIdOf } from "./same-place.ts";
import { localTime, localTimeText, optionalNumber, optionalText } from "./stored-fields.ts";

/** What the user looked for: only the words, or the place that was chosen then. */
export type SearchHistoryItem = {
  readonly query: string;
  readonly poiName?: string | undefined;
  readonly address?: string | undefined;
  readonly latitude?: number | undefined;
  readonly longitude?: number | undefined;
  readonly poiId?: string | undefined;
  readonly tel?: string | undefined;
  readonly searchedAt: Date;
};
export type VisitedPlace = SearchHistoryItem & Record<"latitude" | "longitude", number> & Record<"poiName", string>;

const stored = z.object({
  query: z.string(),
  poiName: optionalText,
  address: optionalText,
  latitude: optionalNumber,
  longitude: optionalNumber,
  poiId: optionalText,
  tel: optionalText,
  searchedAt: localTime,
});

/** Fails when a field is missing or of the wrong kind. */
export const historyItemFromJson = (map: unknown): SearchHistoryItem => stored.parse(map);

export const historyItemToJson = ({ query, searchedAt, ...more }: SearchHistoryItem) => ({
  query,
  poiName: more.poiName ?? null,
  address: more.address ?? null,
  latitude: more.latitude ?? null,
  longitude: more.longitude ?? null,
  poiId: more.poiId ?? null,
  tel: more.tel ?? null,
  searchedAt: localTimeText(searchedAt),
});

export const isVisitedPlace = (item: SearchHistoryItem): item is VisitedPlace =>
  item.poiName !== undefined && item.latitude !== undefined && item.longitude !== undefined;

export const historyItemOf = (query: string, place: PoiResult, now = new Date()): VisitedPlace => ({
  query,
  poiName: place.name,
  address: place.address,
  ...place.location,
  poiId: mapIdOf(place.id),
  tel: place.tel,
  searchedAt: now,
});

export const placeOfHistory = (item: VisitedPlace): PoiResult => ({
  id: mapIdOf(item.poiId) ?? "",
  name: item.poiName,
  type: "",
  address: item.address ?? "",
  location: { latitude: item.latitude, longitude: item.longitude },
  ...(item.tel && { tel: item.tel }),
});

/** Whether a new entry takes the place of an older one. */
export function repeats(item: SearchHistoryItem, older: SearchHistoryItem) {
  if (!isVisitedPlace(item) || !isVisitedPlace(older)) {
    return !isVisitedPlace(item) && !isVisitedPlace(older) && item.query === older.query;
  }
  if (item.poiId && older.poiId) return item.poiId === older.poiId;
  return item.latitude === older.latitude && item.longitude === older.longitude;
}
