export type Point = { readonly x: number; readonly y: number };

/** Of a line of text, as its reader sees it: top left, top right, bottom right, bottom left. */
export type Corners = readonly [Point, Point, Point, Point];

/** By how many quarters the sheet has been turned clockwise. */
export type Quarters = 0 | 1 | 2 | 3;

const between = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

export const lengthOf = ([topLeft, topRight]: Corners) => between(topLeft, topRight);
export const heightOf = ([topLeft, , , bottomLeft]: Corners) => between(topLeft, bottomLeft);

/** The same place, on a sheet that has been turned: its top left corner is another one of the picture. */
export function onTurnedSheet(corners: Corners, quarters: Quarters): Corners {
  return [0, 1, 2, 3].map((corner) => corners[(corner + quarters) % 4]!) as unknown as Corners;
}

/** Whether the lines stand upright in the picture. Places as wide as high don't tell. */
export function isOnItsSide(lines: readonly Corners[]): boolean {
  let [lying, standing] = [0, 0];
  for (const line of lines) {
    const [length, height] = [lengthOf(line), heightOf(line)];
    if (length > height * 1.5) lying += length;
    else if (height > length * 1.5) standing += height;
  }
  return standing > lying;
}

/** A line of text with its place on the straightened sheet. */
type Placed = {
  readonly corners: Corners;
  readonly start: number;
  readonly end: number;
  readonly top: number;
  readonly bottom: number;
};

/** Turns the sheet so that its lines run from left to right: the longest lines know best how it lies. */
function straightened(lines: readonly Corners[]): Placed[] {
  let [x, y] = [0, 0];
  for (const [topLeft, topRight] of lines) {
    x += topRight.x - topLeft.x;
    y += topRight.y - topLeft.y;
  }
  const length = Math.hypot(x, y) || 1;
  const [cos, sin] = [x / length, y / length];
  return lines.map((corners) => {
    const along = corners.map((point) => point.x * cos + point.y * sin);
    const down = corners.map((point) => point.y * cos - point.x * sin);
    const middle = down.reduce((sum, one) => sum + one, 0) / 4;
    const half = heightOf(corners) / 2;
    return {
      corners,
      start: Math.min(...along),
      end: Math.max(...along),
      top: middle - half,
      bottom: middle + half,
    };
  });
}

const sizeOf = ({ top, bottom }: Placed) => bottom - top;
const middleOf = ({ top, bottom }: Placed) => (top + bottom) / 2;

/** Top to bottom, and from left to right within a row. */
function inRows(lines: readonly Placed[]): Placed[] {
  const rows: Placed[][] = [];
  for (const line of lines.toSorted((a, b) => middleOf(a) - middleOf(b))) {
    const row = rows.at(-1);
    const last = row?.at(-1);
    const isBeside = last && middleOf(line) - middleOf(last) < Math.min(sizeOf(last), sizeOf(line)) * 0.5;
    if (isBeside) row!.push(line);
    else rows.push([line]);
  }
  return rows.flatMap((row) => row.toSorted((a, b) => a.start - b.start));
}

/** Lines of flowing text are long; short ones beside each other are a table or a menu, which is read by rows. */
function isFlowing(lines: readonly Placed[]): boolean {
  const long = lines.filter((line) => line.end - line.start > sizeOf(line) * 6);
  return lines.length >= 3 && long.length > lines.length / 2;
}

const lengthOfAll = (lines: readonly Placed[]) => lines.reduce((sum, { start, end }) => sum + end - start, 0);

/** Where a page has columns, each is read to its end. Headings above and lines below them stay where they are. */
function inColumns(lines: readonly Placed[]): Placed[] {
  for (const { end } of lines.toSorted((a, b) => a.end - b.end)) {
    const left = lines.filter((line) => line.end <= end);
    const right = lines.filter((line) => line.start > end);
    if (!isFlowing(left) || !isFlowing(right)) continue;
    const columns = [...left, ...right];
    const top = Math.min(...columns.map(middleOf));
    const bottom = Math.max(...columns.map(middleOf));
    const others = lines.filter((line) => !columns.includes(line));
    const above = others.filter((line) => middleOf(line) < top);
    const below = others.filter((line) => middleOf(line) > bottom);
    // A speck between two columns doesn't make them one text.
    const between = others.filter((line) => !above.includes(line) && !below.includes(line));
    if (lengthOfAll(between) > lengthOfAll(columns) * 0.05) continue;
    return [...inRows(above), ...inColumns(left), ...inRows(between), ...inColumns(right), ...inRows(below)];
  }
  return inRows(lines);
}

/** The lines in the order in which a person reads them. */
export function inReadingOrder(lines: readonly Corners[]): Corners[] {
  return inColumns(straightened(lines)).map(({ corners }) => corners);
}

export type TextLine = { readonly text: string; readonly confidence: number; readonly corners: Corners };

/** Chinese goes on without a blank. */
const joined = (before: string, after: string) =>
  /[\p{Script=Latin}\d,;]$/u.test(before) && /^[\p{Script=Latin}\d]/u.test(after)
    ? `${before} ${after}`
    : before + after;

/** Lines that belong together, as one text. */
export type Paragraph = { readonly text: string; readonly lines: readonly TextLine[] };

/** Of one size, beginning under each other. */
function isOfColumn(line: Placed, other: Placed): boolean {
  const size = sizeOf(line);
  return Math.abs(other.start - line.start) < size * 2.5 && Math.abs(sizeOf(other) - size) < size * 0.35;
}

/**
 * Whether a sentence runs on from the end of one line to the start of the next. The first must fill its column, whose edge several
 * lines share: among lines of any length the longest isn't full.
 */
function runsOn(before: Placed, line: Placed, all: readonly Placed[]): boolean {
  const size = sizeOf(line);
  const isNext = middleOf(line) > before.bottom - size * 0.25 && line.top - before.bottom < size;
  if (!isNext || !isOfColumn(before, line) || before.end - before.start < size * 8) return false;
  const column = all.filter((other) => isOfColumn(before, other));
  const edge = Math.max(...column.map(({ end }) => end)) - size * 1.2;
  return before.end > edge && column.filter(({ end }) => end > edge).length > 1;
}

/** Whether a line was found in two pieces. */
function isSameLine(before: Placed, line: Placed): boolean {
  const size = Math.min(sizeOf(before), sizeOf(line));
  const gap = line.start - before.end;
  return Math.abs(middleOf(line) - middleOf(before)) < size * 0.5 && gap > -size && gap < size;
}

/** Puts lines in reading order together where one goes on in the next. */
export function paragraphs(lines: readonly TextLine[]): Paragraph[] {
  const places = straightened(lines.map(({ corners }) => corners));
  const found: { text: string; lines: TextLine[] }[] = [];
  for (const [index, line] of lines.entries()) {
    const place = places[index]!;
    const before = places[index - 1];
    const paragraph = found.at(-1);
    const isEnded = paragraph && /[。！？：；.!?:;]$/.test(paragraph.text);
    if (paragraph && before && (isSameLine(before, place) || (!isEnded && runsOn(before, place, places)))) {
      paragraph.text = joined(paragraph.text, line.text);
      paragraph.lines.push(line);
    } else found.push({ text: line.text, lines: [line] });
  }
  return found;
}
