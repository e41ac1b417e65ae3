import { portraitPart } from "./portrait-crop.ts";
import type { Snapshot } from "./snapshot.ts";

const side = 24;

type Colour = readonly [red: number, green: number, blue: number];

/** What can be told of a frame without looking at it whole: each gets 24 × 24 of its colours and answers from 0 to 1. */
const measures = {
  brightness: (colours: readonly Colour[]) =>
    colours.reduce((sum, [red, green, blue]) => sum + 0.299 * red + 0.587 * green + 0.114 * blue, 0) /
    (255 * colours.length),

  /** How much there is of the strong red and green that lamps have. */
  lampColour: (colours: readonly Colour[]) => {
    const strengths = colours
      .filter((colour) => Math.max(...colour) > 71 && Math.max(...colour) - Math.min(...colour) > 23)
      .map(([red, green, blue]) => Math.max(red - (green + blue) / 2, green - (red + blue) / 2))
      .filter((strength) => strength >= 22);
    if (strengths.length === 0) return 0;
    const count = Math.min(strengths.length / 12, 1);
    const peak = Math.min((Math.max(...strengths) - 22) / 38, 1);
    const all = strengths.reduce((sum, strength) => sum + Math.min(strength, 60) / 60, 0) / colours.length;
    return Math.min(count * 0.4 + peak * 0.6 + all, 1);
  },
} as const;

export type FrameMeasure = keyof typeof measures;
export type FrameMeasures = Readonly<Partial<Record<FrameMeasure, number>>>;

export function measureFrame(snapshot: Snapshot, wanted: readonly FrameMeasure[]): FrameMeasures {
  const colours = sampleColours(snapshot);
  return Object.fromEntries(wanted.map((name) => [name, measures[name](colours)]));
}

/** Single pixels, since the mean of a lamp and the night around it is no lamp. */
function sampleColours(snapshot: Snapshot) {
  const { bytes, width } = snapshot;
  const part = portraitPart(snapshot);
  return Array.from({ length: side * side }, (_, cell): Colour => {
    const x = part.x + Math.floor((((cell % side) + 0.5) * part.width) / side);
    const y = part.y + Math.floor(((Math.floor(cell / side) + 0.5) * part.height) / side);
    const at = (y * width + x) * 4;
    return [bytes[at]!, bytes[at + 1]!, bytes[at + 2]!];
  });
}
