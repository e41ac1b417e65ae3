import { expect, test } from "vitest";
import { ocrBlockFromJson, OCRService, type OcrRawResult } from "./ocr-service.ts";

const box = [10, 20, 110, 60];
const lines: OcrRawResult = {
  texts: ["标题", "", "正文", "无框"],
  scores: [0.9, 0.8, -1],
  polygons: [],
  boxes: [box, box, box],
};

test("the layout's blocks come before the single lines, even when none of them can be used", () => {
  const service = new OCRService();
  const all = [
    { text: "标题", confidence: 0.9 },
    { text: "正文", confidence: -1 },
  ];
  expect(service.buildOcrTextBlocks(lines, undefined)).toEqual(all);
  expect(service.buildOcrTextBlocks(lines, [])).toEqual(all);
  const blocks = [{ type: "title", text: "标题", box }, { text: "没有框" }, { box }].map(ocrBlockFromJson);
  expect(service.buildOcrTextBlocks(lines, blocks)).toEqual([{ text: "标题", confidence: -1 }]);
  expect(service.buildOcrTextBlocks(lines, blocks.slice(1))).toEqual([]);
});

test("broken answers of the cloud fail", () => {
  expect(() => ocrBlockFromJson({ text: 1 })).toThrow(TypeError);
  expect(() => ocrBlockFromJson({ box: ["1"] })).toThrow(TypeError);
  expect(() => new OCRService().buildOcrTextBlocks({ ...lines, boxes: [[1]] }, undefined)).toThrow(RangeError);
});
