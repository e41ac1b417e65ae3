import type { InferenceSession, Tensor } from "onnxruntime-web";
import { type Area, colourOf } from "./colours.ts";
import type { Pixels } from "./pixels.ts";

/** A thing found in a picture, with its place in the picture's pixels. `kind` is its row in the table of kinds. */
export type Thing = Area & { readonly kind: number; readonly score: number };

export type SeenThing = Thing & { readonly colour: string };

const side = 416;
const bins = 11;
const kinds = 80;
const means = [103.53, 116.28, 123.675]; // blue, green, red
const deviations = [57.375, 57.12, 58.395];

/** Fits the picture into a black square, each pixel the mean of what it covers. */
function toInput({ data, width, height }: Pixels, scale: number): Float32Array {
  const input = new Float32Array(3 * side * side);
  const columns = Math.min(Math.round(width * scale), side);
  const rows = Math.min(Math.round(height * scale), side);
  const samples = Math.min(Math.max(Math.ceil(1 / scale), 1), 4);
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) {
      let [red, green, blue] = [0, 0, 0];
      if (x < columns && y < rows) {
        for (let sample = 0; sample < samples * samples; sample++) {
          const fromX = Math.min(Math.floor((x + ((sample % samples) + 0.5) / samples) / scale), width - 1);
          const fromY = Math.min(Math.floor((y + (Math.floor(sample / samples) + 0.5) / samples) / scale), height - 1);
          const at = (fromY * width + fromX) * 4;
          red += data[at]!;
          green += data[at + 1]!;
          blue += data[at + 2]!;
        }
      }
      for (const [channel, sum] of [blue, green, red].entries()) {
        const value = (sum / (samples * samples) - means[channel]!) / deviations[channel]!;
        input[channel * side * side + y * side + x] = value;
      }
    }
  }
  return input;
}

const areaOf = ({ left, top, right, bottom }: Area) => (right - left) * (bottom - top);

/** 0 for two areas apart, 1 for the same one. */
function overlap(a: Area, b: Area): number {
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left);
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top);
  if (width <= 0 || height <= 0) return 0;
  return (width * height) / (areaOf(a) + areaOf(b) - width * height);
}

/** The network gives the likelihood of each distance from a cell to the edge of its thing: their mean is the edge. */
function meanBin(weights: Float32Array): number {
  let [sum, all] = [0, 0];
  for (const [bin, weight] of weights.entries()) {
    sum += Math.exp(weight) * bin;
    all += Math.exp(weight);
  }
  return sum / all;
}

function thingsIn(answer: InferenceSession.ReturnType, scale: number, atLeast: number): Thing[] {
  const found: Thing[] = [];
  for (const step of [8, 16, 32]) {
    const scores = answer[`cls_${step}`]!.data as Float32Array;
    const edges = answer[`reg_${step}`]!.data as Float32Array;
    const columns = side / step;
    for (let cell = 0; cell < columns * columns; cell++) {
      const ofCell = scores.subarray(cell * kinds, (cell + 1) * kinds);
      let kind = 0;
      for (let other = 1; other < kinds; other++) if (ofCell[other]! > ofCell[kind]!) kind = other;
      const score = ofCell[kind]!;
      if (score < atLeast) continue;
      const [left = 0, top = 0, right = 0, bottom = 0] = [0, 1, 2, 3].map((edge) => {
        const from = (cell * 4 + edge) * bins;
        return meanBin(edges.subarray(from, from + bins)) * step;
      });
      const x = ((cell % columns) + 0.5) * step;
      const y = (Math.floor(cell / columns) + 0.5) * step;
      found.push({
        kind,
        score,
        left: (x - left) / scale,
        top: (y - top) / scale,
        right: (x + right) / scale,
        bottom: (y + bottom) / scale,
      });
    }
  }
  return found.toSorted((a, b) => b.score - a.score);
}

const possible = 0.28;
const sure = 0.42;
/** Near people who are cut by the edge of the picture score lower, and are people all the same. */
const sureOfNearPerson = 0.35;

/** The things that are surely there, and the kinds of which there may be more. */
export type Found = { readonly things: readonly SeenThing[]; readonly maybeMore: readonly number[] };

export async function findThings(session: InferenceSession, TensorOf: typeof Tensor, picture: Pixels): Promise<Found> {
  const { width, height } = picture;
  const scale = Math.min(side / width, side / height);
  const input = new TensorOf("float32", toInput(picture, scale), [1, 3, side, side]);
  const kept: Thing[] = [];
  for (const thing of thingsIn(await session.run({ images: input }), scale, possible)) {
    // Boxes of two kinds on one spot are one thing: the surer name wins.
    if (kept.some((other) => overlap(other, thing) > (other.kind === thing.kind ? 0.5 : 0.75))) continue;
    kept.push({
      ...thing,
      left: Math.max(thing.left, 0),
      top: Math.max(thing.top, 0),
      right: Math.min(thing.right, width),
      bottom: Math.min(thing.bottom, height),
    });
  }
  const isSure = ({ kind, score, top, bottom }: Thing) =>
    score >= (kind === 0 && bottom - top > height * 0.4 ? sureOfNearPerson : sure);
  return {
    things: kept.filter(isSure).map((thing) => ({ ...thing, colour: colourOf(picture, thing) })),
    maybeMore: [...new Set(kept.filter((thing) => !isSure(thing)).map(({ kind }) => kind))],
  };
}
