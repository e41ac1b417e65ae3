import type { Light } from "../eye/colours.ts";
import type { SeenThing } from "../eye/things.ts";
import { isOfStreet, kinds } from "./kinds.ts";

/** All that is known of one picture. Made once, asked often. */
export type Scene = {
  readonly width: number;
  readonly height: number;
  readonly things: readonly SeenThing[];
  /** Kinds of which more may be there than were clearly seen. */
  readonly maybeMore: readonly number[];
  /** In reading order, each with the number of its lines in the picture. */
  readonly texts: readonly { readonly text: string; readonly lines: number }[];
  /** Lines that nobody has read yet. */
  readonly unread: number;
  readonly light: Light;
  readonly colours: readonly string[];
};

export type Side = "左边" | "前面" | "右边";
export type Reach = "近处" | "" | "远处";

export function sideOf({ left, right }: SeenThing, { width }: Scene): Side {
  const middle = (left + right) / 2 / width;
  return middle < 0.36 ? "左边" : middle > 0.64 ? "右边" : "前面";
}

const isCutOff = ({ bottom }: SeenThing, { height }: Scene) => bottom > height * 0.985;

/** A phone's main camera shows a thing of the length of the picture's longer side from about 0.78 of that length away. */
function metresTo(thing: SeenThing, scene: Scene): number {
  const { kind, top, bottom } = thing;
  const { width, height } = scene;
  const distance = (kinds[kind]![2] * 0.78 * Math.max(width, height)) / Math.max(bottom - top, 1);
  return isCutOff(thing, scene) ? Math.min(distance, 2.5) : distance;
}

export function reachOf(thing: SeenThing, scene: Scene): Reach {
  const distance = metresTo(thing, scene);
  return distance < 3 ? "近处" : distance > 12 ? "远处" : "";
}

/** "左边近处", "前面", "右边远处" */
export const placeOf = (thing: SeenThing, scene: Scene) => sideOf(thing, scene) + reachOf(thing, scene);

/**
 * What the eye finds with a lower score is often something else: coins are bowls with 0.61, a toy is a dog with 0.55. Near people who
 * are cut by the picture's edge score lower, and are people all the same.
 */
export const isSure = (thing: SeenThing, scene: Scene) =>
  thing.score >= (isOfStreet(thing.kind) ? 0.5 : 0.65) ||
  (thing.kind === 0 && thing.bottom - thing.top > scene.height * 0.4 && isCutOff(thing, scene));

/** What a walker must know first: what matters, is near and straight ahead. */
function weightOf(thing: SeenThing, scene: Scene): number {
  const nearness = { 近处: 3, "": 1.5, 远处: 0.7 }[reachOf(thing, scene)];
  const size = ((thing.right - thing.left) * (thing.bottom - thing.top)) / (scene.width * scene.height);
  const ahead = sideOf(thing, scene) === "前面" ? 1.3 : 1;
  return (kinds[thing.kind]![3] + size * 6) * nearness * ahead * thing.score;
}

export const byWeight = (scene: Scene) => scene.things.toSorted((a, b) => weightOf(b, scene) - weightOf(a, scene));
