import { facilityNames } from "../../guidance/way/facilities.ts";
import { formWays } from "../../guidance/way/link.ts";
import type { PreviewSegment } from "./preview-segment.ts";

const crossing = "过马路";
const rowNames: typeof facilityNames = { ...facilityNames, crosswalk: crossing, overpass: "天桥" };

/** What a row's icon stands for, and the streets that one crosses along the way: each has to be heard, too. */
export function passagesOf({ facility, links }: PreviewSegment) {
  const inside = links.filter(({ formWay }) => formWay === formWays.insideJunction);
  const streets = new Set(inside.map(({ step, link }) => `${step} ${link}`)).size;
  const name = facility && rowNames[facility];
  if (inside.length === links.length && streets === 1) return { name: name ?? crossing, crossings: "" };
  return { name, crossings: streets > 0 ? `途中${crossing}${streets}次` : "" };
}

export function rowLabel(segment: PreviewSegment) {
  const { name, crossings } = passagesOf(segment);
  const { instruction } = segment;
  const sentence = !name || instruction.includes(name) ? instruction : `${name}，${instruction}`;
  return crossings ? `${sentence}。${crossings}` : sentence;
}
