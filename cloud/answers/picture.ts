import { decode } from "jpeg-js";
import { badRequest } from "../envelope.ts";

export type Picture = {
  readonly width: number;
  readonly height: number;
  readonly light: "dark" | "dim" | "bright";
  /** One to three, the commonest first. */
  readonly colours: readonly string[];
};

const prefix = "data:image/jpeg;base64,";

export const isPictureData = (url: string) => url.startsWith(prefix);

export function jpegBytes(url: string): Buffer {
  const text = url.slice(prefix.length);
  if (!isPictureData(url) || !/^[A-Za-z0-9+/]+={0,2}$/.test(text)) {
    throw badRequest(`user_prompt.content: 照片必须以 "${prefix}" 开头，后面是不换行的 Base64`);
  }
  return Buffer.from(text, "base64");
}

/** Reads the size from the JPEG's frame header, without decoding the picture. */
export function jpegSize(bytes: Buffer): { width: number; height: number } | undefined {
  for (let at = 2; at + 9 < bytes.length && bytes[at] === 0xff; at += 2 + bytes.readUInt16BE(at + 2)) {
    const marker = bytes.readUInt8(at + 1);
    const isFrameHeader = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrameHeader) return { height: bytes.readUInt16BE(at + 5), width: bytes.readUInt16BE(at + 7) };
  }
  return undefined;
}

const hues: readonly [below: number, name: string][] = [
  [15, "红色"],
  [45, "橙色"],
  [70, "黄色"],
  [165, "绿色"],
  [200, "青色"],
  [255, "蓝色"],
  [290, "紫色"],
  [345, "粉色"],
  [361, "红色"],
];

function colourName(red: number, green: number, blue: number): string {
  const brightest = Math.max(red, green, blue);
  const spread = brightest - Math.min(red, green, blue);
  if (brightest < 50) return "黑色";
  if (spread < brightest * 0.15) return brightest > 200 ? "白色" : "灰色";
  const sector =
    brightest === red
      ? (green - blue) / spread
      : brightest === green
        ? 2 + (blue - red) / spread
        : 4 + (red - green) / spread;
  const hue = (sector * 60 + 360) % 360;
  const name = hues.find(([below]) => hue < below)?.[1] ?? "红色";
  return name === "橙色" && brightest < 170 ? "棕色" : name;
}

export function lookAt(jpeg: Buffer): Picture {
  let image;
  try {
    image = decode(jpeg, { useTArray: true, formatAsRGBA: true, tolerantDecoding: false });
  } catch {
    throw badRequest("user_prompt.content: 照片损坏，无法打开");
  }
  const { width, height, data } = image;

  const samples = Math.min(width * height, 20_000);
  const counts = new Map<string, number>();
  let brightness = 0;
  for (let sample = 0; sample < samples; sample++) {
    const at = Math.floor((sample * width * height) / samples) * 4;
    const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3);
    brightness += (0.299 * red + 0.587 * green + 0.114 * blue) / samples;
    const name = colourName(red, green, blue);
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const colours = [...counts]
    .toSorted(([, a], [, b]) => b - a)
    .filter(([, count], index) => index === 0 || count > samples * 0.12)
    .slice(0, 3)
    .map(([name]) => name);
  return { width, height, light: brightness < 45 ? "dark" : brightness < 100 ? "dim" : "bright", colours };
}

const lightWords = { dark: "光线很暗", dim: "光线有点暗", bright: "光线明亮" };

/** "竖的照片，宽 1080，高 1920" and "光线明亮，主要是蓝色和白色", to be put into sentences. */
export function describe({ width, height, light, colours }: Picture): { shape: string; looks: string } {
  const shape = width > height ? "横的" : width < height ? "竖的" : "正方形的";
  const names = [colours.slice(0, -1).join("、"), colours.at(-1)].filter(Boolean).join("和");
  return { shape: `${shape}照片，宽 ${width}，高 ${height}`, looks: `${lightWords[light]}，主要是${names}` };
}
