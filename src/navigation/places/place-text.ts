import type { LocationData } from "../../positioning/map-sdk/location-data.ts";

export const waitingForPlace = "正在获取位置，请稍候";
export const unknownPlace = "无法获取当前位置";
export const noAddress = "查不到这里的地址";

/** A place as one says it to somebody who is there: without the city and the district. */
export function placeTextOf(location: LocationData) {
  const { address = "", city, district, street, neighborhood, building } = location;
  const short = after(address, district) ?? after(address, city) ?? address;
  const place = short.trim() || [street, neighborhood, building].filter(Boolean).join("");
  // Some addresses end in the word that follows them in each sentence.
  return place.replace(/附近$/, "") || "未知地点";
}

/** What follows a part of the address, if there is anything. */
function after(address: string, part: string | undefined) {
  const at = part ? address.indexOf(part) : -1;
  return at < 0 ? undefined : address.slice(at + part!.length).trim() || undefined;
}
