import { expect, onTestFinished, test, vi } from "vitest";
import { cutPicture } from "./cut-picture.ts";
import { measureFrame } from "./frame-measures.ts";
import { toFramePoint, type FrameRequest } from "./frame-request.ts";
import { takeSnapshot } from "./snapshot.ts";

type Format = "I420" | "NV12" | "RGBA" | "BGRA";
type Rotation = 0 | 90 | 180 | 270;

const red = [255, 0, 0];
const blue = [0, 0, 255];
const black = [0, 0, 0];

/** An older engine makes no frame that lies otherwise than it is shown. */
const canTurn = "rotation" in VideoFrame.prototype;
const rotations: readonly Rotation[] = canTurn ? [0, 90, 180, 270] : [0];

/** A red picture whose first quarter, from the upper left, is blue. Its bytes lie turned back by `rotation`. */
function pictureOf(format: Format, [width, height]: readonly [number, number], rotation: Rotation) {
  const canvas = new OffscreenCanvas(width, height).getContext("2d")!;
  canvas.fillStyle = "#f00";
  canvas.fillRect(0, 0, width, height);
  canvas.fillStyle = "#00f";
  const isRight = rotation === 180 || rotation === 270;
  const isLow = rotation === 90 || rotation === 180;
  canvas.fillRect(isRight ? width / 2 : 0, isLow ? height / 2 : 0, width / 2, height / 2);
  const rgba = canvas.getImageData(0, 0, width, height).data;
  const colorSpace = { matrix: "smpte170m", primaries: "smpte170m", transfer: "smpte170m", fullRange: true } as const;
  const init = { codedWidth: width, codedHeight: height, timestamp: 0, rotation };
  if (format === "RGBA") return new VideoFrame(rgba, { ...init, format });
  if (format === "BGRA") {
    const bgra = rgba.map((_, at) => rgba[at % 4 === 3 ? at : at - (at % 4) + 2 - (at % 4)]!);
    return new VideoFrame(bgra, { ...init, format });
  }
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
  return new VideoFrame(bytes, { ...init, format, colorSpace });
}

async function cut(format: Format, size: readonly [number, number], rotation: Rotation, request: FrameRequest) {
  const frame = pictureOf(format, size, rotation);
  const snapshot = await takeSnapshot(frame);
  frame.close();
  const picture = cutPicture(snapshot, request);
  const channels = request.format === "rgb" ? 3 : 4;
  const colourAt = (x: number, y: number) => {
    const at = (y * picture.width + x) * channels;
    // The steps between red, green and blue lose a little.
    return [...picture.pixels.subarray(at, at + 3)].map((value) => (value > 250 ? 255 : value < 5 ? 0 : value));
  };
  return { picture, colourAt, snapshot };
}

const lyingFrames: [Format, size: [number, number], Rotation, frame: [number, number]][] = [
  ["I420", [36, 64], 0, [36, 64]],
  ["I420", [64, 36], 0, [20, 36]],
  ["I420", [64, 36], 90, [36, 64]],
  ["I420", [36, 64], 180, [36, 64]],
  ["I420", [36, 64], 90, [20, 36]],
  ["NV12", [64, 36], 270, [36, 64]],
  ["NV12", [64, 36], 90, [36, 64]],
  ["RGBA", [64, 36], 0, [20, 36]],
  ["RGBA", [64, 36], 90, [36, 64]],
  ["BGRA", [36, 64], 0, [36, 64]],
];
test.each(lyingFrames.filter(([, , rotation]) => rotations.includes(rotation)))(
  "%s of %j, still to be turned by %i, becomes an upright frame of %j",
  async (format, size, rotation, frame) => {
    const { picture, colourAt } = await cut(format, size, rotation, { fit: "whole", format: "rgb" });
    const [width, height] = frame;
    expect(picture).toMatchObject({ width, height, frame: { width, height } });
    expect([colourAt(0, 0), colourAt(width - 1, 0), colourAt(0, height - 1)]).toEqual([blue, red, red]);
  },
);

async function expectDrawnUpright(rotation: Rotation) {
  const size = rotation % 180 === 0 ? ([36, 64] as const) : ([64, 36] as const);
  const { picture, colourAt } = await cut("NV12", size, rotation, { fit: "whole", format: "rgb" });
  expect(picture.frame).toEqual({ width: 36, height: 64 });
  expect([colourAt(5, 5), colourAt(30, 5), colourAt(5, 60)]).toEqual([blue, red, red]);
}

test.each(rotations)("a phone's own format, which no page can read, is drawn: turned by %i", async (rotation) => {
  const unreadable = vi
    .spyOn(VideoFrame.prototype, "copyTo")
    .mockRejectedValue(new DOMException("", "NotSupportedError"));
  onTestFinished(() => unreadable.mockRestore());
  await expectDrawnUpright(rotation);
});

test.runIf(canTurn).each([90, 270] as const)(
  "a frame of which the engine doesn't tell that it lies on its side is drawn: turned by %i",
  async (rotation) => {
    const silence = vi.spyOn(VideoFrame.prototype, "rotation", "get").mockReturnValue(undefined);
    onTestFinished(() => silence.mockRestore());
    await expectDrawnUpright(rotation);
  },
);

const frameSize = [360, 640] as const;

test("an engine's picture has its size, exact black around it, and a way back into the frame", async () => {
  const request = { width: 64, height: 64, fit: "contain", format: "rgba" } as const;
  const { picture, colourAt } = await cut("I420", frameSize, 0, request);
  expect(picture).toMatchObject({ width: 64, height: 64, drawn: { x: 14, y: 0, width: 36, height: 64 } });
  expect([colourAt(13, 0), colourAt(14, 0), colourAt(49, 0), colourAt(50, 0)]).toEqual([black, blue, red, black]);
  expect(new Set(picture.pixels.filter((_, at) => at % 4 === 3))).toEqual(new Set([255]));
  expect(toFramePoint(picture, 14, 32)).toEqual({ x: 0, y: 320 });
});

test.each<[Omit<FrameRequest, "format">, expected: object]>([
  [
    { fit: "whole", width: 100, height: 100 },
    { width: 56, height: 100 },
  ],
  [
    { fit: "whole", width: 1000 },
    { width: 360, height: 640 },
  ],
  [
    { fit: "cover", width: 100, height: 100 },
    { width: 100, height: 100, region: { x: 0, y: 140, width: 360, height: 360 } },
  ],
  [
    { fit: "whole", region: { x: 180, y: -50, width: 500, height: 100 } },
    { width: 180, height: 50 },
  ],
  [
    { fit: "contain", width: 200, height: 100, region: { x: 0, y: 0, width: 50, height: 50 } },
    { drawn: { x: 50, y: 0, width: 100, height: 100 } },
  ],
])("%j shows %j", async (request, expected) => {
  expect((await cut("I420", frameSize, 0, { ...request, format: "rgb" })).picture).toMatchObject(expected);
});

test.runIf(canTurn)("a region of a frame that lies on its side is the right one, enlarged, too", async () => {
  const region = { x: 150, y: 300, width: 60, height: 40 };
  const { colourAt } = await cut("NV12", [640, 360], 90, {
    fit: "contain",
    width: 120,
    height: 80,
    region,
    format: "rgb",
  });
  expect([colourAt(50, 30), colourAt(70, 30), colourAt(50, 50)]).toEqual([blue, red, red]);
});

test("brightness and colour are told without a look at the whole picture", async () => {
  const { snapshot, picture } = await cut("RGBA", frameSize, 0, { fit: "whole", format: "i420" });
  expect(picture.pixels.length).toBe((360 * 640 * 3) / 2);
  const { brightness, lampColour } = measureFrame(snapshot, ["brightness", "lampColour"]);
  expect(brightness).toBeCloseTo(0.299 * 0.75 + 0.114 * 0.25, 3);
  expect(lampColour).toBe(1);
  const { snapshot: sky } = await cut("RGBA", [8, 16], 0, { fit: "whole", format: "rgb" });
  sky.bytes.forEach((_, at) => (sky.bytes[at] = at % 4 === 2 ? 255 : 0));
  expect(measureFrame(sky, ["lampColour"])).toEqual({ lampColour: 0 });
});
