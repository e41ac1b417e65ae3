import type { PictureSize } from "../../platform/camera.ts";
import { invert, move } from "../../platform/browser/documents/perspective.ts";
import { pictureToTable, type PhoneOverTable } from "../../platform/simulated/camera/phone-over-table.ts";
import type { DocumentPostureResult } from "./document-posture-detector.ts";
import type { Point } from "./finder/model-cells.ts";
import type { FoundDocument } from "./finder/outline-document.ts";
import { placeInSquare } from "./finder/square-picture.ts";

type Change = Partial<Record<"right" | "down" | "closer" | "turn" | "leftUp" | "topUp", number>>;

const shift = 0.12; // of the height
const tilt = 5;
const changes: Readonly<Record<string, Change>> = {
  "completeness moveLeft": { right: -shift },
  "completeness moveRight": { right: shift },
  "completeness moveUp": { down: -shift },
  "completeness moveDown": { down: shift },
  "completeness moveBack": { closer: -shift },
  "area moveForward": { closer: shift },
  "parallel moveRight": { leftUp: -tilt },
  "parallel moveLeft": { leftUp: tilt },
  "parallel tiltUp": { topUp: -tilt },
  "parallel tiltDown": { topUp: tilt },
  "horizontal rotateRight": { turn: 12 },
  "horizontal rotateLeft": { turn: -12 },
};

/** Does what a hint says, as well as a hand knows how much that is, and never keeps quite still. */
export function obey(
  phone: PhoneOverTable,
  hint: DocumentPostureResult | undefined,
  random: () => number,
): PhoneOverTable {
  const change = hint
    ? (changes[`${hint.stage} ${hint.status}`] ?? { leftUp: tilt * (random() - 0.5), topUp: tilt * (random() - 0.5) })
    : {};
  const by = (what: keyof Change, tremor: number) =>
    (change[what] ?? 0) * (0.6 + 0.8 * random()) + tremor * (random() - 0.5);
  const [right, down] = [by("right", 0.02) * phone.height, by("down", 0.02) * phone.height];
  const turned = (phone.turn * Math.PI) / 180;
  return {
    x: phone.x + right * Math.cos(turned) - down * Math.sin(turned),
    y: phone.y + right * Math.sin(turned) + down * Math.cos(turned),
    height: phone.height * (1 - by("closer", 0.02)),
    turn: phone.turn + by("turn", 2),
    leftUp: phone.leftUp + by("leftUp", 1),
    topUp: phone.topUp + by("topUp", 1),
  };
}

/** What a faultless finder answers for a sheet around the table's middle. */
export function seeSheet(sheet: PictureSize, phone: PhoneOverTable, picture: PictureSize): FoundDocument | undefined {
  const toPicture = invert(pictureToTable(phone, picture));
  const { scale, left, top } = placeInSquare(picture);
  const corners = [-1, 1, 1, -1].map((side, at): Point => {
    const [x, y] = move(toPicture, [(side * sheet.width) / 2, ((at < 2 ? -1 : 1) * sheet.height) / 2]);
    return [left + x * scale, top + y * scale];
  });
  const seen = { left, top, right: 640 - left, bottom: 640 - top };
  const isInside = ([x, y]: Point) => x >= seen.left && x <= seen.right && y >= seen.top && y <= seen.bottom;
  const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)];
  const x = Math.max(seen.left, Math.min(...xs));
  const y = Math.max(seen.top, Math.min(...ys));
  const width = Math.min(seen.right, Math.max(...xs)) - x;
  const height = Math.min(seen.bottom, Math.max(...ys)) - y;
  if (width < 30 || height < 30) return undefined;
  return corners.every(isInside)
    ? { probability: 1, x, y, width, height, corners, mask: new Uint8Array(), maskWidth: 0, maskHeight: 0 }
    : maskSheet(corners, { x, y, width, height });
}

type Box = Pick<FoundDocument, "x" | "y" | "width" | "height">;

/** As the finder answers where the picture's edge cuts a sheet: a mask over what is seen, and no corners. */
export function maskSheet(corners: readonly Point[], { x, y, width, height }: Box): FoundDocument {
  const step = (width + height) / 198;
  const [maskWidth, maskHeight] = [Math.floor(width / step) + 1, Math.floor(height / step) + 1];
  const isSheet = (cellX: number, cellY: number) =>
    corners.every(([fromX, fromY], at) => {
      const [toX, toY] = corners[(at + 1) % 4]!;
      return (toX - fromX) * (cellY - fromY) - (toY - fromY) * (cellX - fromX) >= 0;
    });
  const mask = Uint8Array.from({ length: maskWidth * maskHeight }, (_, i) =>
    isSheet(x + (i % maskWidth) * step, y + Math.floor(i / maskWidth) * step) ? 1 : 0,
  );
  return { probability: 1, x, y, width: maskWidth * step, height: maskHeight * step, mask, maskWidth, maskHeight };
}
