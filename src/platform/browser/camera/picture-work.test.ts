import { expect, test } from "vitest";
import { i420Planes } from "./i420.ts";
import { PictureWork } from "./picture-work.ts";

const work = new PictureWork();

type Format = "I420" | "NV12" | "RGBA";

/** A red picture whose first quarter, from the upper left, is blue. Its bytes lie turned back by `rotation`. */
function pictureOf(format: Format, [width, height]: [number, number], rotation: 0 | 90 | 180 | 270) {
  const canvas = new OffscreenCanvas(width, height).getContext("2d")!;
  canvas.fillStyle = "#f00";
  canvas.fillRect(0, 0, width, height);
  canvas.fillStyle = "#00f";
  const isRight = rotation === 180 || rotation === 270;
  const isLow = rotation === 90 || rotation === 180;
  canvas.fillRect(isRight ? width / 2 : 0, isLow ? height / 2 : 0, width / 2, height / 2);
  const rgba = canvas.getImageData(0, 0, width, height).data;
  const init = { codedWidth: width, codedHeight: height, timestamp: 0, rotation };
  if (format === "RGBA") return new VideoFrame(rgba, { ...init, format });
  const size = width * height;
  const isBlue = (at: number) => rgba[at * 4 + 2] === 255;
  const bytes = new Uint8Array((size * 3) / 2);
  for (let at = 0; at < size; at++) bytes[at] = isBlue(at) ? 29 : 77;
  for (let at = 0; at < size / 4; at++) {
    const x = (at % (width / 2)) * 2;
    const y = Math.floor(at / (width / 2)) * 2;
    const [u, v] = isBlue(y * width + x) ? [255, 107] : [85, 255];
    bytes[format === "I420" ? size + at : size + at * 2] = u;
    bytes[format === "I420" ? (size * 5) / 4 + at : size + at * 2 + 1] = v;
  }
  return new VideoFrame(bytes, { ...init, format });
}

test.each<[Format, size: [number, number], rotation: 0 | 90 | 180 | 270, frame: [number, number]]>([
  ["I420", [36, 64], 0, [36, 64]],
  ["I420", [64, 36], 0, [20, 36]],
  ["I420", [64, 36], 90, [36, 64]],
  ["I420", [36, 64], 180, [36, 64]],
  ["I420", [36, 64], 90, [20, 36]],
  ["NV12", [36, 64], 0, [36, 64]],
  ["NV12", [64, 36], 270, [36, 64]],
  ["RGBA", [64, 36], 0, [20, 36]],
  ["RGBA", [64, 36], 90, [36, 64]],
])("%s of %j, still to be turned by %i, becomes an upright I420 frame of %j", async (format, size, rotation, frame) => {
  const picture = await work.toI420(pictureOf(format, size, rotation));
  const { width, height } = picture;
  expect([width, height]).toEqual(frame);
  const planes = i420Planes(picture);
  const colours = [
    [0, 0],
    [width - 2, 0],
    [0, height - 2],
  ].map(([x, y]) =>
    planes.map(({ bytes, bytesPerRow }, plane) => {
      const scale = plane === 0 ? 1 : 2;
      return bytes[(y! / scale) * bytesPerRow + x! / scale]!;
    }),
  );
  const blue = [29, 255, 107];
  const red = [77, 85, 255];
  for (const [at, expected] of [blue, red, red].entries()) {
    for (const [plane, value] of expected.entries()) expect(Math.abs(colours[at]![plane]! - value)).toBeLessThan(4);
  }
});

test.each([
  [[4032, 3024], { maxWidth: null, maxHeight: null }, [1701, 3024]],
  [[3024, 4032], { maxWidth: 2560, maxHeight: 1440 }, [1440, 2560]],
  [[1080, 1920], { maxWidth: 2560, maxHeight: 1440 }, [1080, 1920]],
] as const)("a photo of %j within %j stands upright with %j", async ([width, height], bounds, expected) => {
  const source = await new OffscreenCanvas(width, height)
    .getContext("2d", { alpha: false })!
    .canvas.convertToBlob({ type: "image/jpeg" });
  const options = { quality: 95, supersampling: true, cropToPreviewAspectRatio: true, previewAspectRatio: 16 / 9 };
  const photo = await createImageBitmap(await work.toPhoto(source, { ...options, ...bounds }));
  expect([photo.width, photo.height]).toEqual(expected);
});
