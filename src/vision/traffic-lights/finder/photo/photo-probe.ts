import { firstOfEach, overlap, shift } from "../boxes.ts";
import { rankVerified, type VerifiedCandidates } from "../light-color-verifier.ts";
import { cutPicture, type Picture } from "../picture.ts";
import { SmallTargetConfirmer, type SmallTargetReport } from "../small-target-confirmer.ts";
import type { RunDetector } from "../tiled-light-detector.ts";
import { mergeDuplicates, tileOffsets } from "../tiles.ts";
import type { TrafficLight } from "../traffic-light.ts";
import { describeLights, smallTargetLine, verifierLine } from "./light-texts.ts";

/** `native`: what the first tile with a light shows, as it is. `postprocessed`: all tiles, with the steps that live pictures take. */
export type TrafficLightImageProbeMode = "native" | "postprocessed";

export type ProbeOrder = {
  readonly mode: TrafficLightImageProbeMode;
  /** The photo's, for the lines. */
  readonly path: string;
  readonly exposure: "day" | "night";
};

export type ProbedLights = {
  readonly rawLights: readonly TrafficLight[];
  readonly candidateLights: readonly TrafficLight[];
  readonly finalLights: readonly TrafficLight[];
  /** Of the search alone, in whole milliseconds. */
  readonly elapsedMs: number;
  readonly strategy: "native-sliding" | "image-sliding";
  readonly lines: readonly string[];
};

const side = 640;

/** From the left to the right and down. */
export async function scanStillImage(picture: Picture, detectStill: RunDetector, stopAtFirstHit: boolean) {
  const { width, height } = picture;
  if (width <= side && height <= side) return detectStill(picture, "first");
  const lights: TrafficLight[] = [];
  for (const y of tileOffsets(height, side)) {
    for (const x of tileOffsets(width, side)) {
      const tile = { x, y, width: Math.min(width - x, side), height: Math.min(height - y, side) };
      const found = await detectStill(cutPicture(picture, tile), "first");
      lights.push(...found.map((light) => shift(light, tile)));
      if (stopAtFirstHit && lights.length > 0) return mergeDuplicates(lights);
    }
  }
  return mergeDuplicates(lights);
}

/** Of two boxes of one colour on one spot, the surer one stays. */
export function suppressSameLabel(lights: readonly TrafficLight[]): readonly TrafficLight[] {
  const sorted = lights.toSorted((a, b) => b.prob - a.prob);
  return firstOfEach(sorted, (kept, other) => kept.label === other.label && overlap(kept, other) >= 0.5);
}

export async function probePhoto(picture: Picture, order: ProbeOrder, detectStill: RunDetector): Promise<ProbedLights> {
  const isNative = order.mode === "native";
  const start = performance.now();
  const rawLights = await scanStillImage(picture, detectStill, isNative);
  let [candidateLights, finalLights] = [rawLights, rawLights];
  let steps: { verified: VerifiedCandidates; small: SmallTargetReport } | undefined;
  if (!isNative) {
    const verified = rankVerified(rawLights, picture);
    const small = await new SmallTargetConfirmer(detectStill).confirmSmallTargets(verified.candidates, picture);
    steps = { verified, small };
    candidateLights = small.lights;
    finalLights = suppressSameLabel(candidateLights);
  }
  const elapsedMs = Math.floor(performance.now() - start);
  const strategy = isNative ? "native-sliding" : "image-sliding";
  const describe = (lights: readonly TrafficLight[]) => describeLights(lights, picture, isNative ? undefined : picture);
  const texts = [
    `mode=${isNative ? "native-image" : "post-image"}  source=gallery`,
    `size=${picture.width}x${picture.height}  pixel=rgb  exposure=${order.exposure}`,
    `infer=${elapsedMs}ms  strategy=${strategy}`,
    `path=${order.path.slice(order.path.lastIndexOf("/") + 1)}`,
    ...(steps ? [verifierLine(steps.verified), smallTargetLine(steps.small)] : []),
    `count raw=${rawLights.length}  candidate=${candidateLights.length}  final=${finalLights.length}`,
    `raw: ${describe(rawLights)}`,
    `candidate: ${describe(candidateLights)}`,
    `final: ${describe(finalLights)}`,
  ];
  const lines = texts.filter((line) => line !== undefined);
  return { rawLights, candidateLights, finalLights, elapsedMs, strategy, lines };
}
