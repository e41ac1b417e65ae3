import type { StepFacility } from "../../guidance/journey/step.ts";
import { formWays } from "../../guidance/way/link.ts";
import type { PreviewSegment } from "./preview-segment.ts";

const crossing = "过马路";
const facilityNames: Readonly<Partial<Record<StepFacility, string>>> = {
  crosswalk: crossing,
  overpass: "天桥",
  underpass: "地下通道",
  stairs: "阶梯",
  escalator: "扶梯",
  elevator: "电梯",
  building: "建筑物",
  subway: "地铁通道",
  trafficLight: "红绿灯路口",
};

/** What a row's icon stands for, and the streets that one crosses along the way: each has to be heard, too. */
export function passagesOf({ facility, links }: PreviewSegment) {
  const inside = links.filter(({ formWay }) => formWay === formWays.insideJunction);
  const streets = new Set(inside.map(({ step, link }) => `${step} ${link}`)).size;
  const name = facility && facilityNames[facility];
  if (inside.length === links.length && streets === 1) return { name: name ?? crossing, crossings: "" };
  return { name, crossings: streets > 0 ? `途中${crossing}${streets}次` : "" };
}

export function rowLabel(segment: PreviewSegment) {
  const { name, crossings } = passagesOf(segment);
  const { instruction } = segment;
  const sentence = !name || instruction.includes(name) ? instruction : `${name}，${instruction}`;
  return crossings ? `${sentence}。${crossings}` : sentence;
}
