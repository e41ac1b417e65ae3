import { clamp } from "../../../platform/numbers/clamp.ts";
import {
  areaOf,
  areOnOneSpot,
  distanceOfCentres,
  firstOfEach,
  haveComparableAreas,
  largestSide,
  overlap,
  type Box,
} from "./boxes.ts";
import { colorEvidence } from "./light-color-verifier.ts";
import type { Picture } from "./picture.ts";
import type { LightLabel, TrafficLight } from "./traffic-light.ts";

export type LightTrack = {
  /** The latest one, or a fainter copy after a miss. */
  light: TrafficLight;
  misses: number;
  hits: number;
  lastSeen: number;
  /** A confirmed light has been matched at least once. */
  fromFinal: boolean;
  readonly requiredHits: number;
};

export type TrackedPicture = {
  readonly picture: Picture;
  /** In milliseconds. */
  readonly time: number;
  readonly finalLights: readonly TrafficLight[];
  readonly rawLights: readonly TrafficLight[];
};

/** How far a lamp may have moved from one picture to the next. */
type Gate = { readonly least: number; readonly sides: number; readonly ofPicture: number };
const strict: Gate = { least: 18, sides: 1.4, ofPicture: 0.045 };
const loose: Gate = { least: 32, sides: 2.4, ofPicture: 0.08 };

/** Follows lights from picture to picture. */
export class LightTracker {
  private all: LightTrack[] = [];

  get tracks(): readonly LightTrack[] {
    return [...this.all];
  }

  clear() {
    this.all = [];
  }

  /** The next picture shows everything elsewhere. */
  move(to: (light: TrafficLight) => TrafficLight) {
    for (const track of this.all) track.light = to(track.light);
  }

  /** Answers the lights that were seen often enough. */
  updateTracks(update: TrackedPicture): TrafficLight[] {
    const { picture, time, finalLights, rawLights } = update;
    const old = [...this.all];
    const unmatched = new Set(old);
    const match = (light: TrafficLight, gate: Gate) => {
      const track = trackMatch(light, unmatched, gate, picture);
      if (!track) return undefined;
      unmatched.delete(track);
      Object.assign(track, { light, misses: 0, hits: track.hits + 1, lastSeen: time });
      return track;
    };
    const begin = (light: TrafficLight, fromFinal: boolean, requiredHits: number) =>
      this.all.push({ light, misses: 0, hits: 1, lastSeen: time, fromFinal, requiredHits });

    const bornFromFinal = new Set<LightLabel>();
    for (const light of finalLights) {
      const track = match(light, strict);
      if (track) track.fromFinal = true;
      else if (light.prob >= 0.3) {
        begin(light, true, requiredHits(light, picture));
        bornFromFinal.add(light.label);
      }
    }
    const bornFromRaw = new Set<LightLabel>();
    for (const light of rawLights.toSorted((a, b) => b.prob - a.prob)) {
      if (light.prob < 0.25 || match(light, loose)) continue;
      if (light.prob < 0.35 || bornFromRaw.has(light.label)) continue;
      begin(light, false, 3);
      bornFromRaw.add(light.label);
    }
    const gone = new Set<LightTrack>();
    for (const track of unmatched) {
      if (bornFromFinal.has(track.light.label) || hasLeft(track, update)) gone.add(track);
      else {
        track.misses++;
        const fading = isSuppressed(track.light, update) ? 0.5 : 0.75;
        track.light = { ...track.light, prob: track.light.prob * fading };
      }
    }
    this.all = withoutDuplicates(this.all.filter((track) => !gone.has(track) && !isExpired(track, time)));
    return this.all.filter((track) => track.hits >= track.requiredHits).map(({ light }) => light);
  }
}

function gateRadius(a: Box, b: Box, gate: Gate, { width, height }: Picture) {
  const most = Math.max(gate.least, Math.min(width, height) * gate.ofPicture);
  return clamp(gate.sides * Math.max(largestSide(a), largestSide(b)), gate.least, most);
}

/** How near two boxes are, from 1 at their gate to 2 on one spot; 0 beyond. */
function nearness(a: Box, b: Box, gate: Gate, picture: Picture) {
  const radius = gateRadius(a, b, gate, picture);
  const distance = distanceOfCentres(a, b);
  return haveComparableAreas(a, b) && distance <= radius ? 2 - distance / radius : 0;
}

function trackMatch(light: TrafficLight, tracks: Iterable<LightTrack>, gate: Gate, picture: Picture) {
  let best: LightTrack | undefined;
  let bestScore = 0;
  for (const track of tracks) {
    if (track.light.label !== light.label) continue;
    const shared = overlap(track.light, light);
    const score = Math.max(shared >= 0.3 ? 2 + shared : 0, nearness(track.light, light, gate, picture));
    if (score > bestScore) [best, bestScore] = [track, score];
  }
  return best;
}

function requiredHits(light: TrafficLight, picture: Picture) {
  const share = areaOf(light) / (picture.width * picture.height);
  if (light.prob >= 0.62 && share >= 0.0011) {
    const { ok, confidence, hotFraction } = colorEvidence(light, picture);
    if (ok && (light.prob >= 0.72 || (confidence >= 0.2 && hotFraction >= 0.12))) return 1;
  }
  if (light.prob < 0.5) return 2;
  const sideShare = Math.min(light.width, light.height) / Math.min(picture.width, picture.height);
  return share >= 0.006 && sideShare >= 0.08 ? 1 : 2;
}

/** Nothing is found there any more, and the picture shows no lamp's colour either. */
function hasLeft({ light, fromFinal }: LightTrack, { picture, rawLights }: TrackedPicture) {
  if (!fromFinal) return false;
  const isSupported = rawLights.some(
    (raw) => raw.label === light.label && (overlap(raw, light) >= 0.3 || nearness(raw, light, loose, picture) > 0),
  );
  if (isSupported) return false;
  const { ok, confidence, peak, hotFraction, coloredFraction } = colorEvidence(light, picture);
  return !ok && confidence <= 0.05 && peak < 16 && hotFraction === 0 && coloredFraction <= 0.18;
}

/** The other colour is now lit in its place. */
function isSuppressed(light: TrafficLight, { picture, finalLights }: TrackedPicture) {
  return finalLights.some(
    (other) =>
      other.label !== light.label && (overlap(other, light) >= 0.5 || nearness(other, light, loose, picture) > 0),
  );
}

function isExpired({ light, misses, hits, lastSeen, fromFinal }: LightTrack, time: number) {
  const age = time - lastSeen;
  const [mostMisses, longest] = !fromFinal ? [1, 700] : hits <= 1 && light.prob < 0.5 ? [1, 450] : [4, 1600];
  return misses > mostMisses || age > longest || light.prob < 0.45;
}

function withoutDuplicates(tracks: readonly LightTrack[]) {
  const sorted = tracks.toSorted(
    (a, b) =>
      Number(b.fromFinal) - Number(a.fromFinal) ||
      a.misses - b.misses ||
      b.hits - a.hits ||
      areaOf(b.light) - areaOf(a.light) ||
      b.light.prob - a.light.prob,
  );
  return firstOfEach(sorted, (kept, other) => areOnOneSpot(kept.light, other.light));
}
