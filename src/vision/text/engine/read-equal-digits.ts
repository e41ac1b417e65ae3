import type { Picture } from "./picture.ts";
import type { ReadLetters } from "./read-dots.ts";

const stretch = 1.3;

/**
 * Of many equal digits side by side the network sometimes takes two for one, and "1000000元" was heard as "100000元". In a wider picture
 * it sees all of them. Of two or three it loses none.
 */
export async function readEqualDigits(line: Picture, read: ReadLetters) {
  const first = await read(line);
  if (!/(\d)\1\1/.test(first.text)) return first;
  const second = await read(widened(line));
  const isSameElse = withoutRuns(second.text) === withoutRuns(first.text);
  return isSameElse && digitsIn(second.text) > digitsIn(first.text) ? second : first;
}

/** A mark may be seen in one of them only. */
const withoutRuns = (text: string) => text.replace(/[\s,，-]/g, "").replace(/(\d)\1+/g, "$1");
const digitsIn = (text: string) => text.replace(/\D/g, "").length;

function widened({ pixels, width, height }: Picture): Picture {
  const wide = Math.round(width * stretch);
  const to = new Uint8Array(wide * height * 3);
  for (let column = 0; column < wide; column++) {
    const from = Math.min(Math.max((column + 0.5) / stretch - 0.5, 0), width - 1);
    const left = Math.floor(from);
    const right = Math.min(left + 1, width - 1);
    for (let row = 0; row < height; row++) {
      for (let channel = 0; channel < 3; channel++) {
        const a = pixels[(row * width + left) * 3 + channel]!;
        const b = pixels[(row * width + right) * 3 + channel]!;
        to[(row * wide + column) * 3 + channel] = Math.round(a + (from - left) * (b - a));
      }
    }
  }
  return { pixels: to, width: wide, height };
}
