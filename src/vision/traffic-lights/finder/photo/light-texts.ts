import { areaOf } from "../boxes.ts";
import { colorEvidence, type ColorEvidence, type VerifiedCandidates } from "../light-color-verifier.ts";
import type { Picture } from "../picture.ts";
import type { SmallTargetReport } from "../small-target-confirmer.ts";
import { green, red, type TrafficLight } from "../traffic-light.ts";

type Size = Pick<Picture, "width" | "height">;

/** How much of the picture a box covers. */
export function areaShareText(area: number, { width, height }: Size) {
  if (width * height < 1) return "0%";
  const percent = (area / (width * height)) * 100;
  return `${percent.toFixed(percent >= 1 ? 2 : percent >= 0.1 ? 3 : 4)}%`;
}

export function describeEvidence(evidence: ColorEvidence, label: number) {
  const { confidence, peak, hotFraction, oppositeFraction, coloredFraction, ok } = evidence;
  const share = (part: number) => `${(part * 100).toFixed(0)}%`;
  return (
    `cv=${confidence.toFixed(2)} ${label === red ? "r" : "g"}pk=${peak.toFixed(0)} hot=${share(hotFraction)} ` +
    `opp=${share(oppositeFraction)} clr=${share(coloredFraction)} ${ok ? "ok" : "rej"}`
  );
}

/** With the figures of its colour where the pixels are at hand. */
export function describeLight(light: TrafficLight, size: Size, picture?: Picture) {
  const { label, prob, x, y, width, height } = light;
  const letter = label === red ? "R" : label === green ? "G" : "?";
  const box = `@${x.toFixed(0)},${y.toFixed(0)} box=${width.toFixed(0)}x${height.toFixed(0)}`;
  const colour = picture ? ` ${describeEvidence(colorEvidence(light, picture), label)}` : "";
  return `${letter}:${prob.toFixed(2)}${box} area=${areaShareText(areaOf(light), size)}${colour}`;
}

export const describeLights = (lights: readonly TrafficLight[], size: Size, picture?: Picture) =>
  lights.length === 0 ? "none" : lights.map((light) => describeLight(light, size, picture)).join(" | ");

export const verifierLine = ({ kept, rejected }: VerifiedCandidates) =>
  `verifier keep=${kept} reject=${rejected} failOpen=no`;

/** Nothing when no light was small. */
export const smallTargetLine = ({ checked, kept, rejected }: Omit<SmallTargetReport, "lights" | "dropped">) =>
  checked === 0 ? undefined : `small-roi check=${checked} keep=${kept} reject=${rejected}`;
