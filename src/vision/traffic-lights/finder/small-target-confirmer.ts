import { clamp } from "../../../platform/numbers/clamp.ts";
import { areaOf, distanceOfCentres, haveComparableAreas, largestSide, overlap, shift, type Box } from "./boxes.ts";
import type { RunDetector } from "./tiled-light-detector.ts";
import { rankVerified } from "./light-color-verifier.ts";
import { cutPicture, type Picture } from "./picture.ts";
import type { TrafficLight } from "./traffic-light.ts";

export type SmallTargetReport = {
  readonly lights: readonly TrafficLight[];
  /** As the first look has found them. */
  readonly dropped: readonly TrafficLight[];
  /** Small lights that were looked at again, and what became of them. */
  readonly checked: number;
  readonly kept: number;
  readonly rejected: number;
};

function isSmall(light: Box, { width, height }: Picture) {
  const shorterSide = Math.min(width, height);
  return areaOf(light) / (width * height) < 0.00075 || Math.min(light.width, light.height) / shorterSide < 0.03;
}

/** The square around a small light that is looked at again. */
export function cropAround(light: Box, { width, height }: Pick<Picture, "width" | "height">): Box {
  const shorterSide = Math.min(width, height);
  const most = Math.min(320, shorterSide);
  const side = Math.round(clamp(largestSide(light) * 5.5, Math.min(160, most), most));
  return {
    x: clamp(Math.round(light.x + light.width / 2 - side / 2), 0, width - side),
    y: clamp(Math.round(light.y + light.height / 2 - side / 2), 0, height - side),
    width: side,
    height: side,
  };
}

/** The light as the second look has found it. */
export function matchInCrop(
  light: TrafficLight,
  found: readonly TrafficLight[],
  { width, height }: Pick<Picture, "width" | "height">,
): TrafficLight | undefined {
  const limit = Math.max(32, 0.08 * Math.min(width, height));
  let best: TrafficLight | undefined;
  let bestScore = 0;
  for (const other of found) {
    if (other.label !== light.label) continue;
    const shared = overlap(light, other);
    let score = 0;
    if (shared >= 0.05) score = 2 + shared + other.prob;
    else if (haveComparableAreas(light, other)) {
      const radius = clamp(2.4 * Math.max(largestSide(light), largestSide(other)), 32, limit);
      const distance = distanceOfCentres(light, other);
      if (distance <= radius) score = 2 - distance / radius + other.prob;
    }
    if (score > bestScore) [best, bestScore] = [other, score];
  }
  return best;
}

/** Looks again at lights that are only a few pixels large, and drops what it doesn't find a second time. */
export class SmallTargetConfirmer {
  constructor(private readonly runDetector: RunDetector) {}

  async confirmSmallTargets(lights: readonly TrafficLight[], picture: Picture): Promise<SmallTargetReport> {
    const confirmed: TrafficLight[] = [];
    const dropped: TrafficLight[] = [];
    let checked = 0;
    for (const light of lights) {
      if (!isSmall(light, picture)) {
        confirmed.push(light);
        continue;
      }
      checked++;
      const rect = cropAround(light, picture);
      const crop = cutPicture(picture, rect);
      const { candidates } = rankVerified(await this.runDetector(crop, "second"), crop);
      const found = candidates.map((other) => shift(other, rect));
      const match = matchInCrop(light, found, picture);
      if (match) confirmed.push(match);
      else dropped.push(light);
    }
    return {
      lights: confirmed,
      dropped,
      checked,
      kept: checked - dropped.length,
      rejected: dropped.length,
    };
  }
}
