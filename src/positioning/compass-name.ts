import { normalizeAngle } from "./distance-and-bearing.ts";

const names = ["北", "东北", "东", "东南", "南", "西南", "西", "西北"] as const;
/** Half of an eighth of the compass, and how much farther one turns before the word changes. */
const [half, overlap] = [22.5, 5];

/** The eighth of the compass in which a bearing lies, its lower bound included. */
export const compassName = (bearing: number) => names[Math.floor((bearing + half) / 45) % 8] ?? "北";

/** The same for somebody who turns: at the edge between two words the former one stays a little longer. */
export function steadyCompassName(bearing: number, former: string | undefined) {
  const middle = names.findIndex((name) => name === former) * 45;
  return middle >= 0 && turnBetween(bearing, middle) < half + overlap ? former! : compassName(bearing);
}

/** By how many degrees two bearings differ, the shorter way round. */
export const turnBetween = (one: number, other: number) => Math.abs(normalizeAngle(one - other));

/** A direction as it is said and shown: 东北, or 东北45度. */
export const directionText = (bearing: number, withDegrees: boolean) =>
  compassName(bearing) + (withDegrees ? `${Math.round(bearing) % 360}度` : "");
