import type { Pixels } from "./pixels.ts";

export type Area = { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };

export type Light = "dark" | "dim" | "bright";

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

/** The colours of an area, each with its share, the commonest first. */
function coloursIn({ data, width }: Pixels, { left, top, right, bottom }: Area): [name: string, share: number][] {
  const counts = new Map<string, number>();
  const step = Math.max(Math.floor(Math.sqrt(((right - left) * (bottom - top)) / 4000)), 1);
  let all = 0;
  for (let y = Math.floor(top); y < bottom; y += step) {
    for (let x = Math.floor(left); x < right; x += step) {
      const [red = 0, green = 0, blue = 0] = data.subarray((y * width + x) * 4, (y * width + x) * 4 + 3);
      const name = colourName(red, green, blue);
      counts.set(name, (counts.get(name) ?? 0) + 1);
      all++;
    }
  }
  return [...counts].map(([name, count]): [string, number] => [name, count / all]).toSorted(([, a], [, b]) => b - a);
}

/** The colour of the middle of a thing. A real colour wins over grey and black when there is enough of it. */
export function colourOf(picture: Pixels, { left, top, right, bottom }: Area): string {
  const [aside, down] = [(right - left) * 0.2, (bottom - top) * 0.2];
  const found = coloursIn(picture, {
    left: left + aside,
    top: top + down,
    right: right - aside,
    bottom: bottom - down,
  });
  const real = found.find(([name, share]) => share > 0.22 && name !== "灰色" && name !== "黑色");
  return (real ?? found[0])?.[0] ?? "灰色";
}

export function lightOf(picture: Pixels): { light: Light; colours: string[] } {
  const { data, width, height } = picture;
  const step = Math.max(Math.floor((width * height) / 20_000), 1);
  let sum = 0;
  let count = 0;
  for (let pixel = 0; pixel < width * height; pixel += step) {
    const [red = 0, green = 0, blue = 0] = data.subarray(pixel * 4, pixel * 4 + 3);
    sum += 0.299 * red + 0.587 * green + 0.114 * blue;
    count++;
  }
  const brightness = sum / count;
  return {
    light: brightness < 45 ? "dark" : brightness < 100 ? "dim" : "bright",
    colours: coloursIn(picture, { left: 0, top: 0, right: width, bottom: height })
      .filter(([, share], index) => index === 0 || share > 0.12)
      .slice(0, 3)
      .map(([name]) => name),
  };
}
