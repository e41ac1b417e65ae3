import { expect, test } from "vitest";
import { documentsInPicture } from "./document-corners.ts";
import {
  cardPosture,
  documentPosture,
  DocumentPostureDetector,
  type DocumentPostureConfig,
} from "./document-posture-detector.ts";
import { quadOf } from "./document-quad.ts";
import { randomFrom } from "../../platform/numbers/test-random.ts";
import { obey, seeSheet } from "./test-hand.ts";

const documents = new DocumentPostureDetector(documentPosture);

type Corners = readonly [number, number, number, number, number, number, number, number];

function check([ax, ay, bx, by, cx, cy, dx, dy]: Corners, pictureRatio = 1) {
  const corners = [{ x: ax, y: ay }, { x: bx, y: by }, { x: cx, y: cy }, { x: dx, y: dy }] as const; // prettier-ignore
  const { stage, status } = documents.checkPosture(quadOf(corners, pictureRatio));
  return `${stage} ${status}`;
}

test.each([
  ["a straight page", [0.1, 0.1, 0.9, 0.1, 0.9, 0.9, 0.1, 0.9], "allPass ok"],
  ["it touches the left edge", [0.02, 0.2, 0.8, 0.2, 0.8, 0.8, 0.02, 0.8], "completeness moveLeft"],
  ["and nearly the right one", [0.02, 0.2, 0.95, 0.2, 0.95, 0.8, 0.02, 0.8], "completeness moveBack"],
  ["right and bottom edge", [0.3, 0.3, 1, 0.3, 1, 1, 0.3, 1], "completeness moveRight"],
  ["top and bottom edge", [0.3, 0, 0.7, 0, 0.7, 1, 0.3, 1], "completeness moveBack"],
  ["its left side is shorter", [0.2, 0.3, 0.8, 0.15, 0.8, 0.85, 0.2, 0.7], "parallel moveRight"],
  ["its top is shorter", [0.3, 0.2, 0.7, 0.2, 0.85, 0.8, 0.15, 0.8], "parallel tiltUp"],
  ["narrow at the top, with two right angles", [0.1, 0.1, 0.6, 0.1, 0.9, 0.9, 0.1, 0.9], "allPass ok"],
  ["far away", [0.3, 0.3, 0.7, 0.3, 0.7, 0.7, 0.3, 0.7], "area moveForward"],
  ["small, but long", [0.4, 0.1, 0.6, 0.1, 0.6, 0.85, 0.4, 0.85], "allPass ok"],
] as const)("%s", (_, corners, hint) => {
  expect(check(corners)).toBe(hint);
});

test("the slant is the sheet's own on the table, not that of the tall picture's parts", () => {
  // Sides of 0.7 by 0.7 widths, turned about the middle of a 9:16 picture.
  const turned = (degrees: number) => {
    const [along, across] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
    const corner = (x: number, y: number) => [
      0.5 + 0.35 * (x * along - y * across),
      0.5 + (0.35 * (x * across + y * along) * 9) / 16,
    ];
    return [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)].flat() as unknown as Corners;
  };
  expect(check(turned(10), 9 / 16)).not.toContain("horizontal");
  expect(check(turned(11), 9 / 16)).toBe("horizontal rotateRight");
  expect(check(turned(-11), 9 / 16)).toBe("horizontal rotateLeft");
});

test.each<[string, DocumentPostureConfig, number, number]>([
  ["an A4 page", documentPosture, 21, 29.7],
  ["an A5 page", documentPosture, 14.8, 21],
  ["a receipt", documentPosture, 8, 20],
  ["a card", cardPosture, 8.56, 5.4],
])("a hand that does what it is told gets %s into the picture", (_, config, width, height) => {
  const detector = new DocumentPostureDetector(config);
  const picture = { width: 1080, height: 1920 };
  const random = randomFrom(7);
  const either = (most: number) => most * (2 * random() - 1);
  const hints = Array.from({ length: 100 }, (_try, at) => {
    const sheet = at % 2 ? { width, height } : { width: height, height: width };
    const fitting = Math.max(sheet.width / 0.75, sheet.height / 1.33);
    let phone = {
      x: either(sheet.width / 3),
      y: either(sheet.height / 3),
      height: fitting * (0.8 + 1.4 * random()),
      turn: either(40),
      leftUp: either(17),
      topUp: either(17),
    };
    for (let count = 0; count <= 40; count++) {
      const found = seeSheet(sheet, phone, picture);
      const [document] = found ? documentsInPicture([found], picture) : [];
      if (!document) return Infinity;
      const result = detector.checkPosture(quadOf(document.corners, picture.width / picture.height));
      if (result.status === "ok") return count;
      phone = obey(phone, result, random);
    }
    return Infinity;
  });
  expect(hints.filter((count) => count <= 40).length).toBeGreaterThanOrEqual(98);
  expect(hints.filter((count) => count <= 15).length).toBeGreaterThanOrEqual(50);
});
