import * as z from "zod/mini";
import { ocrBlockFromJson, type OCRBlock, type OcrRawResult } from "../text/ocr-service.ts";

/** What the cloud has read on a page: its lines, and where it knows the layout, its paragraphs. */
export type OcrResult = { readonly lines: OcrRawResult; readonly blocks: readonly OCRBlock[] | undefined };

const listOf = <Entry extends z.ZodMiniType>(entry: Entry) => z._default(z.array(entry), []);
const size = z._default(z.number(), 0);
const texts = listOf(z.string());
const boxes = listOf(z.array(z.number()));
const polygons = listOf(z.array(z.array(z.number())));

const simple = z.object({
  id: z.optional(z.string()),
  image_width: size,
  image_height: size,
  texts,
  boxes,
});

const detailed = z.object({
  id: z.string(),
  image_width: size,
  image_height: size,
  ocr_result: z.object({
    blocks: z.nullish(z.array(z.record(z.string(), z.unknown()))),
    dt_polys: polygons,
    rec_texts: texts,
    rec_scores: listOf(z.number()),
    rec_polys: polygons,
    rec_boxes: boxes,
    textline_orientation_angles: listOf(z.int()),
    ocr_orientation_angle: z._default(z.int(), 0),
  }),
});

const untold = -1;

function cornersOf(box: readonly number[]) {
  const [left, top, right, bottom] = z.tuple([z.number(), z.number(), z.number(), z.number()]).parse(box);
  return [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
}

/** Lines and their boxes, and nothing else. */
export function ocrResultFromSimple(answer: unknown): OcrResult {
  const read = simple.parse(answer);
  const scores = read.texts.map(() => untold);
  return {
    lines: { texts: read.texts, scores, polygons: read.boxes.map(cornersOf), boxes: read.boxes },
    blocks: undefined,
  };
}

export function ocrResultFromDetailed(answer: unknown): OcrResult {
  const { blocks, rec_texts, rec_scores, rec_polys, rec_boxes } = detailed.parse(answer).ocr_result;
  return {
    lines: { texts: rec_texts, scores: rec_scores, polygons: rec_polys, boxes: rec_boxes },
    blocks: blocks?.map(ocrBlockFromJson),
  };
}
