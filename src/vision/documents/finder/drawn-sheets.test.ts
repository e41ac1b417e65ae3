/*
 * Tests the finder on drawn sheets, whose position and tilt are known exactly. The first test is a
 * loop: draw, find, judge the posture, move the simulated phone by the hint, draw again. The
 * second measures the sides of a card at several turns. Both share one worker and one canvas, so
 * each picture has to be drawn before it is read.
 */
import { afterAll, expect, test } from "vitest";
import { FunctionWorker } from "../../../platform/workers/function-worker.ts";
import type { PhoneOverTable } from "../../../platform/simulated/camera/phone-over-table.ts";
import { drawSheetOnTable, type TableSheet } from "../../../platform/simulated/camera/sheet-on-table.ts";
import { documentsInPicture } from "../document-corners.ts";
import { cardPosture, documentPosture, DocumentPostureDetector } from "../document-posture-detector.ts";
import { quadOf } from "../document-quad.ts";
import { randomFrom } from "../../../platform/numbers/test-random.ts";
import { obey } from "../test-hand.ts";
import type { DocumentFinderFunctions } from "./document-finder.worker.ts";
import type { Point } from "./model-cells.ts";
import { squareOf } from "./square-picture.ts";

const open = () => new Worker(new URL("./document-finder.worker.ts", import.meta.url), { type: "module" });
const finder = new FunctionWorker<DocumentFinderFunctions>("The document finder", open, { limit: 120_000 });
afterAll(() => finder.end());

const picture = { width: 540, height: 960 };
const g = new OffscreenCanvas(picture.width, picture.height).getContext("2d", {
  alpha: false,
  willReadFrequently: true,
})!;

test.each<[TableSheet, PhoneOverTable]>([
  ["letter", { x: 6, y: -5, height: 45, turn: 30, leftUp: 10, topUp: -8 }],
  ["letter", { x: -8, y: 0, height: 30, turn: -15, leftUp: -12, topUp: 0 }],
  ["card", { x: 1, y: 1, height: 26, turn: -35, leftUp: 0, topUp: 10 }],
])("whoever follows the hints sees the whole %s straight", async (sheet, start) => {
  const detector = new DocumentPostureDetector(sheet === "card" ? cardPosture : documentPosture);
  const random = randomFrom(3);
  const hints: string[] = [];
  // Ends at the first "ok" or after 41 hints, since a round still begins with 40 in the list.
  for (let phone = start; hints.length <= 40 && hints.at(-1) !== "ok";) {
    drawSheetOnTable(g, sheet, phone);
    const found = await finder.call.find(squareOf(g.canvas).rgb);
    const [document] = documentsInPicture(found ?? [], picture);
    const result = document && detector.checkPosture(quadOf(document.corners, document.pictureRatio));
    // A picture without a document counts as a round too, and `obey` then gets undefined for a
    // result.
    hints.push(result?.status ?? "nothing found");
    phone = obey(phone, result, random);
  }
  expect(hints.at(-1), hints.join()).toBe("ok");
});

test("a card has its true shape, whichever way it lies", async () => {
  for (const turn of [0, -7, 90, 97, 183, 265]) {
    drawSheetOnTable(g, "card", { x: 0, y: 0, height: 15, turn, leftUp: 0, topUp: 0 });
    // The corners go around the sheet, so a–b lies opposite c–d. A find without corners can't be
    // taken apart here and fails the test.
    const [a, b, c, d] = (await finder.call.find(squareOf(g.canvas).rgb))![0]!.corners!;
    const length = ([x, y]: Point, [toX, toY]: Point) => Math.hypot(toX - x, toY - y);
    // Adding opposite sides evens out small errors, and the doubled lengths cancel in the ratio.
    // Longer by shorter makes it the same whether the first side is a long or a short one, as at
    // 0° and 90°.
    const sides = [length(a!, b!) + length(c!, d!), length(b!, c!) + length(d!, a!)];
    const ratio = Math.max(...sides) / Math.min(...sides);
    // Lets the ratio lie between about 1.554 and 1.618.
    expect(Math.abs(ratio / 1.586 - 1), `turned by ${turn}°`).toBeLessThan(0.02);
  }
});
