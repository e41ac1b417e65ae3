import { multiply, type Matrix } from "../../browser/documents/perspective.ts";

/** How the phone is held over a table, which lies in centimetres: x to the right, y towards the user. */
export type PhoneOverTable = {
  /** Over which point of the table the phone is. */
  readonly x: number;
  readonly y: number;
  readonly height: number;
  /** In degrees, clockwise as the user sees it. */
  readonly turn: number;
  /** How far the phone's left side stands higher than its right one, in degrees. */
  readonly leftUp: number;
  /** How far the phone's top stands higher than its bottom, in degrees. */
  readonly topUp: number;
};

/** The focal length of a phone's main camera in parts of its picture's long side, which is cropped to 16:9. */
const focalLength = 0.75;

const inRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** The way from a picture's pixels to the table's centimetres. */
export function pictureToTable(
  { x, y, height, turn, leftUp, topUp }: PhoneOverTable,
  picture: { readonly width: number; readonly height: number },
): Matrix {
  const [turnX, turnY] = [Math.cos(inRadians(turn)), Math.sin(inRadians(turn))];
  const [leftX, leftY] = [Math.cos(inRadians(leftUp)), Math.sin(inRadians(leftUp))];
  const [topX, topY] = [Math.cos(inRadians(topUp)), Math.sin(inRadians(topUp))];
  // The phone's own directions, one a column: to its right, to its bottom, into the table.
  const held = multiply(
    multiply([turnX, -turnY, 0, turnY, turnX, 0, 0, 0, 1], [leftX, 0, -leftY, 0, 1, 0, leftY, 0, leftX]),
    [1, 0, 0, 0, topX, -topY, 0, topY, topX],
  );
  const focal = focalLength * Math.max(picture.width, picture.height);
  const rays = multiply(held, [
    1 / focal,
    0,
    -picture.width / 2 / focal,
    0,
    1 / focal,
    -picture.height / 2 / focal,
    0,
    0,
    1,
  ]);
  // Where a ray has come as deep as the table.
  return multiply([height, 0, x, 0, height, y, 0, 0, 1], rays);
}
