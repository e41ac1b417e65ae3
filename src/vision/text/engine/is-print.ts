import { lineSize, type Corners } from "../corners.ts";

export type ReadLine = { readonly text: string; readonly confidence: number; readonly corners: Corners };

/**
 * The engine finds signs in windows, zebra crossings and lit green men, too. Nearly all of them are a single one, which real
 * print makes it surer of, and gives its own shape: a Chinese character fills a square.
 */
export function isPrint({ text, confidence, corners }: ReadLine) {
  const signs = text.match(/[\p{L}\p{N}]/gu) ?? [];
  if (signs.length === 0) return false;
  if (signs.length > 1) return confidence >= 0.8;
  const { length, height } = lineSize(corners);
  return confidence >= 0.98 && (length >= 0.85 * height || !/\p{Script=Han}/u.test(text));
}
