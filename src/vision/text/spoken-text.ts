import type { OcrTextBlock } from "./ocr-text-block.ts";
import { joinLines, placeOnPage, shares, type Placed } from "./reading-order.ts";

type Line = Placed<OcrTextBlock>;
/** What lies between two lines: nothing, an end, or print that can't be read. */
type Gap = "none" | "pause" | "lost";
type Layout = {
  readonly lines: readonly Line[];
  /** Of one letter. */
  readonly width: number;
  /** From one line to the next; nothing when too few tell. */
  readonly pitch: number | undefined;
};

const lostText = "看不清";
/** In letters: pieces of one line lie closer to each other. */
const wideGap = 1.5;
/** In letters: a line that ends so far before the others ends there. */
const shortLine = 3;
const otherSize = 1.3;
/** In pitches: between these a line is missing. */
const missingLine = 1.6;

const heightOf = ({ top, bottom }: Line) => bottom - top;
const middleOf = ({ top, bottom }: Line) => (top + bottom) / 2;
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
const isEnded = ({ block }: Line) => /[。！？；：.!?;:]["”』」）)]?$/.test(block.text);

/**
 * What is said of a page: those of its lines that are wanted. Blocks are told apart by a pause, and where print is missing in the
 * middle of a text it isn't joined over its gap.
 */
export function spokenText(blocks: readonly OcrTextBlock[], wanted = blocks) {
  const lines = placeOnPage(blocks);
  if (!lines) return joinLines(wanted.map(({ text }) => text));
  const layout = layoutOf(lines);
  let spoken = "";
  let last: number | undefined;
  lines.forEach((line, at) => {
    if (!wanted.includes(line.block)) return;
    const gap = last === undefined ? "none" : last === at - 1 ? gapBetween(lines[last]!, line, layout) : "pause";
    const isBeside = last === at - 1 && areBeside(lines[last]!, line);
    spoken = joinOver(gap, spoken, line.block.text, isBeside ? "，" : "。");
    last = at;
  });
  return spoken;
}

function joinOver(gap: Gap, before: string, text: string, mark: string) {
  if (gap === "none") return joinLines(before === "" ? [text] : [before, text]);
  const rest = text.replace(/^[，。、；：,.;:]+/, "");
  const ended = /\p{P}$/u.test(before) ? before : before + (gap === "lost" ? "，" : mark);
  return gap === "lost" ? `${ended}${lostText}，${rest}` : ended + rest;
}

function layoutOf(lines: readonly Line[]): Layout {
  const letters = (text: string) => text.replace(/[!-~]{2}/g, "x").length;
  const widths = lines.map(({ left, right, block }) => (right - left) / Math.max(1, letters(block.text)));
  const drops = lines.flatMap((line, at) => {
    const before = lines[at - 1];
    if (!before || areBeside(before, line) || !isSameSize(before, line)) return [];
    const drop = middleOf(line) - middleOf(before);
    return drop > 0 ? [drop] : [];
  });
  return { lines, width: median(widths) ?? 0, pitch: drops.length > 1 ? median(drops) : undefined };
}

const areBeside = (a: Line, b: Line) => shares(a, b, "top", "bottom");
const isSameSize = (a: Line, b: Line) =>
  Math.max(heightOf(a), heightOf(b)) < otherSize * Math.min(heightOf(a), heightOf(b));

function gapBetween(before: Line, line: Line, { lines, width, pitch = Infinity }: Layout): Gap {
  if (areBeside(before, line)) {
    if (line.left - before.right < wideGap * width) return "none";
    // In a table the rows above and below have their gaps there, too.
    const isCovered = (other: Line) => other.left < before.right && other.right > line.left && isSameSize(other, line);
    const drops = lines.filter(isCovered).map((other) => middleOf(other) - middleOf(line));
    const isInText =
      drops.some((drop) => drop < 0 && drop > -2 * pitch) && drops.some((drop) => drop > 0 && drop < 2 * pitch);
    return isInText ? "lost" : "pause";
  }
  const drop = middleOf(line) - middleOf(before);
  // A title, the next column, the next row of a table.
  if (!isSameSize(before, line) || drop < 0 || !shares(before, line, "left", "right")) return "pause";
  const column = lines.filter((other) => isSameSize(other, line) && shares(other, line, "left", "right"));
  const left = Math.min(...column.map((other) => other.left));
  const right = Math.max(...column.map((other) => other.right));
  const isFull = before.right > right - wideGap * width;
  const isBrokenOff = isFull && !isEnded(before) && column.length > 2;
  if (drop > missingLine * pitch) return isBrokenOff ? "lost" : "pause";
  if (isBrokenOff && line.left > left + shortLine * width) return "lost";
  return !isEnded(before) && before.right < right - shortLine * width ? "pause" : "none";
}
