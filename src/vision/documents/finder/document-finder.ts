import * as ort from "onnxruntime-web/wasm";
import type { PictureSize } from "../../../platform/camera.ts";
import { cellCount, pictureSide, type Area } from "./model-cells.ts";
import { placeInSquare } from "./square-picture.ts";
import { outlineDocument, type FoundDocument } from "./outline-document.ts";

/** The side of what the model gets. */
const inputSide = 256;

/** A small network marks the sheets in a picture; their sides are then laid onto the edges that the picture shows. */
export class DocumentFinder {
  private constructor(private readonly session: ort.InferenceSession) {}

  static async load(model: Uint8Array) {
    return new DocumentFinder(await ort.InferenceSession.create(model, { executionProviders: ["wasm"] }));
  }

  /**
   * @param rgb a picture of 640 x 640 pixels, black around what the camera saw
   * @param size of what the camera saw; without it the black tells
   */
  async find(rgb: Uint8Array, size?: PictureSize): Promise<readonly FoundDocument[] | undefined> {
    const input = new ort.Tensor("uint8", shrink(rgb), [inputSide, inputSide, 3]);
    const { cells } = await this.session.run({ rgb: input });
    const answer = cells!.data as Float32Array;
    cells!.dispose();
    const [inside, edge, corner] = [0, 1, 2].map((i) => answer.subarray(i * cellCount ** 2, (i + 1) * cellCount ** 2));
    const seen = size ? areaOf(size) : seenArea(rgb);
    const found = outlineDocument({ inside: inside!, edge: edge!, corner: corner! }, rgb, seen);
    return found && [found];
  }
}

/** Averages over 2.5 x 2.5 pixels: five pixels become two. */
function shrink(rgb: Uint8Array) {
  const small = new Uint8Array(inputSide * inputSide * 3);
  const rows = [new Uint16Array(inputSide * 3), new Uint16Array(inputSide * 3)] as const;
  for (let y = 0, source = 0, target = 0; y < pictureSide; y += 5, target += inputSide * 6) {
    rows[0].fill(0);
    rows[1].fill(0);
    for (const upper of [2, 2, 1, 0, 0]) {
      for (let to = 0; to < inputSide * 3; to += 6, source += 15) {
        for (let c = 0; c < 3; c++) {
          const from = source + c;
          const middle = rgb[from + 6]!;
          const left = 2 * (rgb[from]! + rgb[from + 3]!) + middle;
          const right = 2 * (rgb[from + 9]! + rgb[from + 12]!) + middle;
          rows[0][to + c]! += left * upper;
          rows[0][to + c + 3]! += right * upper;
          rows[1][to + c]! += left * (2 - upper);
          rows[1][to + c + 3]! += right * (2 - upper);
        }
      }
    }
    for (let i = 0; i < inputSide * 3; i++) {
      small[target + i] = (rows[0][i]! + 12) / 25;
      small[target + inputSide * 3 + i] = (rows[1][i]! + 12) / 25;
    }
  }
  return small;
}

function areaOf(size: PictureSize): Area {
  const { left, top } = placeInSquare(size);
  return { left, top, right: pictureSide - left, bottom: pictureSide - top };
}

/** What the camera saw, without the black beside it. */
function seenArea(rgb: Uint8Array): Area {
  const isBlack = (start: number, step: number) => {
    for (let i = 0, at = start * 3; i < pictureSide; i += 5, at += step * 15) {
      if (rgb[at]! + rgb[at + 1]! + rgb[at + 2]! > 0) return false;
    }
    return true;
  };
  const margin = (line: (i: number) => boolean) => {
    let i = 0;
    while (i < pictureSide / 2 && line(i) && line(pictureSide - 1 - i)) i++;
    return i === pictureSide / 2 ? 0 : i;
  };
  const left = margin((x) => isBlack(x, pictureSide));
  const top = margin((y) => isBlack(y * pictureSide, 1));
  return { left, top, right: pictureSide - left, bottom: pictureSide - top };
}
