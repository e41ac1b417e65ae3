import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

/** What the cloud has read, line by line. Points and boxes in pixels. */
export type OcrRawResult = {
  readonly texts: readonly string[];
  readonly scores: readonly number[];
  readonly polygons: readonly (readonly (readonly number[])[])[];
  readonly boxes: readonly (readonly number[])[];
};

/** A paragraph, a title, a table cell. */
export type OCRBlock = { readonly type: string; readonly text: string; readonly box?: readonly number[] };

export type OcrTextItem = {
  readonly text: string;
  /** -1 when it isn't told. */
  readonly confidence: number;
};

const untold = -1;

/** Fails when the box is no list of numbers. */
export function ocrBlockFromJson(json: Readonly<Record<string, unknown>>): OCRBlock {
  print(() => `OCRBlock.fromJson: 解析block: ${printed(json)}`);
  const { type, text, box } = json;
  const block = { type: toText(type), text: toText(text) };
  return box === undefined || box === null ? block : { ...block, box: toNumbers(box) };
}

function toText(value: unknown) {
  if (value === undefined || value === null) return "";
  if (typeof value !== "string") throw new TypeError("An OCR block's text is no text");
  return value;
}

function toNumbers(value: unknown): number[] {
  if (!Array.isArray(value) || !value.every((entry) => typeof entry === "number")) {
    throw new TypeError("An OCR block's box is no list of numbers");
  }
  return value;
}

/** Makes the cloud's answer a plain list of texts. */
export class OCRService {
  /** The layout's blocks, if there are any, else the single lines. */
  buildOcrTextBlocks(raw: OcrRawResult, blocks: readonly OCRBlock[] | undefined): OcrTextItem[] {
    return blocks && blocks.length > 0 ? fromLayout(blocks) : fromLines(raw);
  }
}

function fromLayout(blocks: readonly OCRBlock[]) {
  return blocks.flatMap(({ text, box }) => {
    if (text === "") return skip("排版块文本为空，跳过");
    if (!box || box.length < 4) return skip("排版块缺少box坐标，跳过");
    return [{ text, confidence: untold }];
  });
}

function fromLines({ texts, scores, polygons, boxes }: OcrRawResult) {
  return texts.flatMap((text, at) => {
    if (text === "") return skip("原始文本为空，跳过");
    const box = boxes[at];
    if (!box) return skip("缺少box坐标，跳过");
    if (!polygons[at]?.length && box.length < 4) throw new RangeError(`The box of line ${at} has too few values`);
    const score = scores[at] ?? 0;
    return [{ text, confidence: score > 0 ? score : untold }];
  });
}

function skip(reason: string): OcrTextItem[] {
  print(`OCRService: ${reason}`);
  return [];
}
