import { clamp } from "../../../platform/numbers/clamp.ts";
import type { Box } from "./boxes.ts";
import { greenness, isColoured, litDominance, redness } from "./lamp-colour.ts";
import type { Picture } from "./picture.ts";
import { green, type TrafficLight } from "./traffic-light.ts";

/** Whether a light's pixels show the colour that it is said to have. */
export type ColorEvidence = {
  /** The strongest lead of its own colour, and of the other one. */
  readonly peak: number;
  readonly oppositePeak: number;
  readonly coloredFraction: number;
  readonly hotFraction: number;
  readonly oppositeFraction: number;
  /** From 0 to 1. */
  readonly confidence: number;
  readonly ok: boolean;
};

/** Stands for a light that could not be checked. */
const neutral: ColorEvidence = {
  peak: 0,
  oppositePeak: 0,
  coloredFraction: 0,
  hotFraction: 0,
  oppositeFraction: 0,
  confidence: 0,
  ok: true,
};

/** The middle of the box, where the lamp is, and at least 8 pixels of it. */
function middleOf(box: Box, { width, height }: Picture) {
  const windowWidth = Math.min(Math.max(Math.round(0.42 * box.width), 8), width);
  const windowHeight = Math.min(Math.max(Math.round(0.42 * box.height), 8), height);
  const left = Math.round(box.x + box.width / 2) - (windowWidth >> 1);
  const top = Math.round(box.y + box.height / 2) - (windowHeight >> 1);
  return {
    left: clamp(left, 0, width - windowWidth),
    top: clamp(top, 0, height - windowHeight),
    windowWidth,
    windowHeight,
  };
}

export function colorEvidence(light: TrafficLight, picture: Picture): ColorEvidence {
  const { rgba, width, height } = picture;
  if (rgba.length === 0 || width <= 0 || height <= 0) return neutral;
  const { left, top, windowWidth, windowHeight } = middleOf(light, picture);
  const [own, opposite] = light.label === green ? [greenness, redness] : [redness, greenness];
  let samples = 0;
  let colored = 0;
  let hot = 0;
  let oppositeHot = 0;
  let peak = 0;
  let oppositePeak = 0;
  const rowStep = Math.max(Math.floor(windowHeight / 12), 1);
  const columnStep = Math.max(Math.floor(windowWidth / 12), 1);
  for (let y = top; y < top + windowHeight; y += rowStep) {
    for (let x = left; x < left + windowWidth; x += columnStep) {
      const at = (y * width + x) * 4;
      const [r, g, b] = [rgba[at]!, rgba[at + 1]!, rgba[at + 2]!];
      const ownLead = own(r, g, b);
      const oppositeLead = opposite(r, g, b);
      samples++;
      peak = Math.max(peak, ownLead);
      oppositePeak = Math.max(oppositePeak, oppositeLead);
      if (!isColoured(r, g, b)) continue;
      colored++;
      if (ownLead >= litDominance) hot++;
      if (oppositeLead >= litDominance) oppositeHot++;
    }
  }
  const coloredFraction = colored / samples;
  const hotFraction = colored === 0 ? 0 : hot / colored;
  const oppositeFraction = colored === 0 ? 0 : oppositeHot / colored;
  const strength = clamp((peak - litDominance) / 30, 0, 1);
  const confidence = clamp(strength * 0.5 + hotFraction * 0.35 + coloredFraction * 0.2 - oppositeFraction * 0.2, 0, 1);
  const ok = light.prob >= 0.72 || peak >= 52 || confidence >= (light.label === green ? 0.12 : 0.1);
  return { peak, oppositePeak, coloredFraction, hotFraction, oppositeFraction, confidence, ok };
}

export type VerifiedCandidates = {
  /** The best four of those that passed. */
  readonly candidates: readonly TrafficLight[];
  readonly kept: number;
  readonly rejected: number;
  readonly failOpen: false;
};

export function rankVerified(candidates: readonly TrafficLight[], picture: Picture): VerifiedCandidates {
  const passed = candidates
    .map((light) => ({ light, evidence: colorEvidence(light, picture) }))
    .filter(({ evidence }) => evidence.ok)
    .map(({ light, evidence }) => ({ light, rank: light.prob + 0.35 * evidence.confidence }))
    .sort((a, b) => b.rank - a.rank);
  return {
    candidates: passed.slice(0, 4).map(({ light }) => light),
    kept: passed.length,
    rejected: candidates.length - passed.length,
    failOpen: false,
  };
}
