import {
  invert,
  move,
  multiply,
  redraw,
  type Matrix,
  type Point,
  type RgbaPicture,
} from "../../browser/documents/perspective.ts";
import { box, line, write, type Pencil } from "./film-scenery.ts";
import { pictureToTable, type PhoneOverTable } from "./phone-over-table.ts";

export type TableSheet = "letter" | "card";
export type TableView = PhoneOverTable & { readonly sheet: TableSheet };

/** Too far to the left, too high, and askew. */
export const firstTableView: TableView = { sheet: "letter", x: -4, y: 3, height: 48, turn: 18, leftUp: 9, topUp: 0 };

type Sheet = {
  /** In centimetres, as is the radius of its corners. */
  readonly width: number;
  readonly height: number;
  readonly radius: number;
  /** Pixels a centimetre. */
  readonly detail: number;
  readonly draw: (g: Pencil) => void;
};

/** They lie around the table's middle. */
export const tableSheets: Readonly<Record<TableSheet, Sheet>> = {
  letter: { width: 21, height: 29.7, radius: 0, detail: 50, draw: drawLetter },
  card: { width: 8.56, height: 5.4, radius: 0.32, detail: 120, draw: drawCard },
};

const table = { width: 160, height: 200, detail: 8 };

/** What the camera of a phone sees that is held over a table with a sheet on it. */
export function drawSheetOnTable(g: Pencil, name: TableSheet, phone: PhoneOverTable) {
  const { width, height } = g.canvas;
  const sheet = tableSheets[name];
  // The pencil may be zoomed in; pixels that are put into a picture know nothing of it.
  const { a: zoom, e: left, f: top } = g.getTransform();
  const toTable = multiply(pictureToTable(phone, g.canvas), scaled(1 / zoom, -left / zoom, -top / zoom));
  const toPicture = invert(toTable);
  const corners = outlineOf(sheet).map((point) => move(toPicture, point));
  const outline = new Path2D();
  for (const corner of corners) outline.lineTo(...corner);
  outline.closePath();

  g.save();
  g.resetTransform();
  // Wood needs no fine lines, and the film goes on while it is drawn.
  const coarse = 3;
  const ground = { x: 0, y: 0, width: Math.ceil(width / coarse), height: Math.ceil(height / coarse) };
  const wood = seen(surfaces.of("table", table, drawTable), ground, coarse, multiply(onSurface(table), toTable));
  g.drawImage(wood, 0, 0, ground.width * coarse, ground.height * coarse);
  g.shadowColor = "rgb(0 0 0 / 60%)";
  g.shadowBlur = 0.4 * pixelsPerCentimetre(toPicture);
  g.shadowOffsetX = g.shadowOffsetY = 0.15 * pixelsPerCentimetre(toPicture);
  g.fill(outline);
  g.shadowColor = "transparent";
  const part = boxAround(corners, width, height);
  if (part.width > 0 && part.height > 0) {
    const paper = seen(surfaces.of(name, sheet, sheet.draw), part, 1, multiply(onSurface(sheet), toTable));
    g.clip(outline);
    g.drawImage(paper, part.x, part.y);
  }
  g.restore();
}

type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

/** A part of the picture, in pixels that are `step` wide. */
function seen(surface: RgbaPicture, { x, y, width, height }: Box, step: number, toSurface: Matrix) {
  const { rgba } = redraw(surface, width, height, multiply(toSurface, scaled(step, x, y)));
  const layer = new OffscreenCanvas(width, height);
  layer.getContext("2d")!.putImageData(new ImageData(rgba, width, height), 0, 0);
  return layer;
}

function boxAround(points: readonly Point[], width: number, height: number): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const x = Math.max(0, Math.floor(Math.min(...xs)));
  const y = Math.max(0, Math.floor(Math.min(...ys)));
  const [right, bottom] = [Math.min(width, Math.ceil(Math.max(...xs))), Math.min(height, Math.ceil(Math.max(...ys)))];
  return { x, y, width: right - x, height: bottom - y };
}

/** Each is drawn once. */
const surfaces = {
  drawn: new Map<string, ImageData>(),
  of(name: string, { width, height, detail }: Pick<Sheet, "width" | "height" | "detail">, draw: (g: Pencil) => void) {
    let picture = this.drawn.get(name);
    if (!picture) {
      const canvas = new OffscreenCanvas(Math.round(width * detail), Math.round(height * detail));
      const g = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
      draw(g);
      picture = g.getImageData(0, 0, canvas.width, canvas.height);
      this.drawn.set(name, picture);
    }
    return { rgba: picture.data, width: picture.width, height: picture.height };
  },
};

/** From the table's centimetres to a surface's own pixels. */
function onSurface({ width, height, detail }: Pick<Sheet, "width" | "height" | "detail">): Matrix {
  return scaled(detail, (width * detail) / 2, (height * detail) / 2);
}

const scaled = (by: number, x: number, y: number): Matrix => [by, 0, x, 0, by, y, 0, 0, 1];

function pixelsPerCentimetre(toPicture: Matrix) {
  const [from, to] = [move(toPicture, [0, 0]), move(toPicture, [1, 0])];
  return Math.hypot(to[0] - from[0], to[1] - from[1]);
}

function outlineOf({ width, height, radius }: Sheet): readonly Point[] {
  const corners = [-1, 1, 1, -1].map((side, at) => [side, at < 2 ? -1 : 1] as const);
  const steps = radius > 0 ? 6 : 0;
  return corners.flatMap(([sideX, sideY], at) =>
    Array.from({ length: steps + 1 }, (_, step): Point => {
      const angle = ((at + 2 + (steps && step / steps)) * Math.PI) / 2;
      return [
        sideX * (width / 2 - radius) + radius * Math.cos(angle),
        sideY * (height / 2 - radius) + radius * Math.sin(angle),
      ];
    }),
  );
}

function drawTable(g: Pencil) {
  const { width, height } = g.canvas;
  box(g, "#7a5535", 0, 0, width, height);
  // The grain: the same on each table.
  for (let at = 0, wave = 0; at < width; at += 3 + ((at * 7) % 5), wave += 0.7) {
    const shade = 40 + 25 * Math.sin(wave * 2.3) + 15 * Math.sin(wave * 0.7);
    const bend = 12 * Math.sin(wave);
    line(
      g,
      `rgb(60 35 15 / ${shade}%)`,
      1.5,
      [at, 0],
      [at + bend, height / 3],
      [at - bend, (height * 2) / 3],
      [at, height],
    );
  }
  for (let at = 0; at < width; at += 14 * table.detail) line(g, "#3d2814", 3, [at, 0], [at, height]);
}

const letter = [
  "王阿姨：",
  "　　您好！上个月寄来的茶叶已经收到，味道很香，",
  "谢谢您一直记得我们。",
  "　　家里一切都好。小雨九月要上小学了，她每天都",
  "背着新书包在屋里走来走去。院子里的桂花开得比去年",
  "早，我们摘了一些，做成了桂花糖，随信寄给您一瓶。",
  "　　十月十二日是爷爷的八十岁生日，我们在平安路",
  "二十六号的饭店订了两桌，中午十一点半开始。您和李",
  "叔叔如果有空，请一定来。从火车站坐十五路公共汽车，",
  "到平安路站下车，往前走一百米就到了。",
  "　　来之前请打电话告诉我们，号码没有变：",
  "　　021-5555-0126",
  "　　天气转凉，请多保重身体。",
];

function drawLetter(g: Pencil) {
  box(g, "#fbfaf5", 0, 0, g.canvas.width, g.canvas.height);
  letter.forEach((text, row) => write(g, text, 37, 75, 150 + row * 84));
  write(g, "陈小明", 37, 780, 1290);
  write(g, "九月三日", 37, 780, 1365);
}

function drawCard(g: Pencil) {
  const { width, height } = g.canvas;
  box(g, "#eef4fa", 0, 0, width, height);
  box(g, "#1f5fa8", 0, 0, width, 140);
  write(g, "阳光图书馆 借书证", 68, 60, 95, "bold", "#fff");
  write(g, "姓名  李小明", 60, 60, 260);
  write(g, "编号  2038 4471 9026", 60, 60, 370);
  write(g, "有效期至  2031年12月", 60, 60, 480);
  write(g, "请妥善保管，遗失请补办", 40, 60, 590);
}
