import type { OcrTextBlock } from "./ocr-text-block.ts";
import { beginsField, joinLines, placeOnPage, shares, type Placed } from "./reading-order.ts";
import { tellGaps } from "./unreadable.ts";

type Line = Placed<OcrTextBlock>;
type Layout = {
  readonly lines: readonly Line[];
  /** Of one letter. */
  readonly width: number;
  /** From one line to the next; nothing when too few tell. */
  readonly pitch: number | undefined;
};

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
 * What is said of a page: those of its lines that are wanted. Blocks are told apart by a pause, and nothing is joined over a place
 * where print is missing.
 */
export function spokenText(blocks: readonly OcrTextBlock[], wanted = blocks) {
  const lines = placeOnPage(blocks);
  if (!lines) return tellGaps(joinLines(wanted.map(({ text }) => text)));
  const layout = layoutOf(lines);
  let spoken = "";
  let last: number | undefined;
  lines.forEach((line, at) => {
    if (!wanted.includes(line.block)) return;
    const before = last === undefined ? undefined : lines[last]!;
    const isNext = last === at - 1;
    if (before && (!isNext || arePartedIn(before, line, layout))) {
      const mark = isNext && areBeside(before, line) ? "，" : "。";
      spoken += (/\p{P}$/u.test(spoken) ? "" : mark) + line.block.text.replace(/^[，。、；：,.;:]+/, "");
    } else spoken = joinLines(before ? [spoken, line.block.text] : [line.block.text]);
    last = at;
  });
  return tellGaps(spoken);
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

/** Whether a text ends between two lines, or something is missing there. */
function arePartedIn(before: Line, line: Line, { lines, width, pitch = Infinity }: Layout) {
  if (areBeside(before, line)) return line.left - before.right >= wideGap * width;
  const drop = middleOf(line) - middleOf(before);
  // A title, the next column, the next row of a table.
  if (!isSameSize(before, line) || drop < 0 || !shares(before, line, "left", "right")) return true;
  if (drop > missingLine * pitch || beginsField(line.block.text)) return true;
  const column = lines.filter((other) => isSameSize(other, line) && shares(other, line, "left", "right"));
  const left = Math.min(...column.map((other) => other.left));
  const right = Math.max(...column.map((other) => other.right));
  return !isEnded(before) && (before.right < right - shortLine * width || line.left > left + shortLine * width);
}
