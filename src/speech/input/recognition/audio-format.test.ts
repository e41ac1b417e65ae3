import { expect, test } from "vitest";
import { describeAudioFormat, detectAudioFormat } from "./audio-format.ts";

test.each([
  [[0xff, 0xf1, 0x50, 0x80], "aac", "MPEG-4 AAC (255 241)"],
  [[0xff, 0xf9, 0x50], "aac", "MPEG-2 AAC (255 249)"],
  [[0xff, 0xfb, 0x90], "aac", "MPEG-2 AAC (255 251)"],
  [[0xff, 0xe3, 0x18], "mp3", "MP3 (255 227)"],
  [[0x49, 0x44, 0x33, 4], "mp3", "MP3 with ID3v2 tag"],
  [[0x52, 0x49, 0x46, 0x46], "unknown", "未知格式"],
  [[0xff, 0xf1], "unknown", "未知格式"],
] as const)("%o is %s", (bytes, kind, description) => {
  const start = Uint8Array.from(bytes);
  expect(detectAudioFormat(start)).toBe(kind);
  expect(describeAudioFormat(start, kind)).toBe(description);
});
