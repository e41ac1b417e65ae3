import { noAddress, placeTextOf, waitingForPlace } from "../places/place-text.ts";
import type { TravelState } from "./travel-state.ts";

/** What can be read of the place: never one where the user was a while ago. */
export function describePlace({ location, isLive, isNameless, trouble }: TravelState) {
  if (!isLive || !location) return trouble || waitingForPlace;
  if (location.address) return `${placeTextOf(location)}附近`;
  return isNameless ? noAddress : "正在获取地址";
}
