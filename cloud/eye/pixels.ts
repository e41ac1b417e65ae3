/** Four bytes a pixel: red, green, blue and one that counts for nothing. */
export type Pixels = { readonly data: Uint8Array; readonly width: number; readonly height: number };

/** Half, a third … of the size, when the longer side would be greater than the longest that is needed. */
export function shrink({ data, width, height }: Pixels, longest: number): Pixels {
  const step = Math.ceil(Math.max(width, height) / longest);
  if (step === 1) return { data, width, height };
  const columns = Math.max(Math.floor(width / step), 1);
  const rows = Math.max(Math.floor(height / step), 1);
  const small = new Uint8Array(columns * rows * 4);
  for (let y = 0; y < rows; y++) {
    for (let x = 0; x < columns; x++) {
      for (let channel = 0; channel < 4; channel++) {
        let sum = 0;
        for (let down = 0; down < step; down++) {
          for (let right = 0; right < step; right++) {
            sum += data[((y * step + down) * width + x * step + right) * 4 + channel] ?? 0;
          }
        }
        small[(y * columns + x) * 4 + channel] = sum / (step * step);
      }
    }
  }
  return { data: small, width: columns, height: rows };
}
