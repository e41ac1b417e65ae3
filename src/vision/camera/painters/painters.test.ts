import { createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { OutlinePainter, type Outline, type OutlinePainterData } from "./outline-painter.ts";
import type { Painter } from "./painter.ts";
import { Painting } from "./painting.tsx";
import { TrafficLightBoxPainter } from "./traffic-light-box-painter.ts";

const area = { width: 200, height: 400 };

function paint(painter: Painter) {
  const canvas = document.createElement("canvas");
  Object.assign(canvas, area);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  painter.paint(context, area);
  return (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data].join(" ");
}

const white = "255 255 255 255";
const green = "103 194 58 255";
const nothing = "0 0 0 0";

// In the order in which detections name them: upper left, upper right, lower left, lower right.
const outline: Outline = [
  { x: 0.25, y: 0.25 },
  { x: 0.5, y: 0.25 },
  { x: 0.25, y: 0.5 },
  { x: 0.5, y: 0.5 },
];
const data: OutlinePainterData = {
  outlines: [outline],
  // Covers the area with 100 pixels lost on each side.
  imageSize: { width: 800, height: 800 },
  lensDirection: "back",
  hidden: false,
  showScanHighlight: false,
  scanState: "recognizing",
  highlightProgress: { value: 0, onTick: () => () => {} },
};

test("an outline lies where the covering picture shows it, mirrored for the front camera", () => {
  const back = paint(new OutlinePainter(data));
  expect([back(0, 150), back(100, 150), back(50, 100), back(50, 150), back(180, 150)]).toEqual([
    white,
    white,
    white,
    nothing,
    nothing,
  ]);
  const front = paint(new OutlinePainter({ ...data, lensDirection: "front" }));
  expect([front(199, 150), front(100, 150), front(20, 150)]).toEqual([white, white, nothing]);
  expect(paint(new OutlinePainter({ ...data, hidden: true }))(100, 150)).toBe(nothing);
});

test("the light on an outline that reaches its end goes on at its beginning", () => {
  const highlightProgress = { value: 3.9, onTick: () => () => {} };
  const at = paint(new OutlinePainter({ ...data, showScanHighlight: true, highlightProgress }));
  // 400 pixels around: 360 to 400 up the left side, then 0 to 40 along the top.
  expect([at(0, 120), at(20, 100), at(80, 100), at(0, 180)]).toEqual([green, green, white, white]);
});

test("a lamp of an unknown kind is white, and its text can be read", () => {
  const lamp = { left: 20, top: 60, width: 100, height: 100, confidence: 0.87 };
  const imageSize = area;
  expect(paint(new TrafficLightBoxPainter([{ ...lamp, classIndex: 0 }], imageSize))(20, 100)).toBe("244 67 54 255");
  const unknown = paint(new TrafficLightBoxPainter([{ ...lamp, classIndex: 2 }], imageSize));
  expect(unknown(20, 100)).toBe(white);
  const row = Array.from({ length: 30 * 12 }, (_, at) => unknown(20 + (at % 30), 46 + Math.floor(at / 30)));
  expect(row).toContain("0 0 0 255");
});

test("a painting covers the element around it, follows its data and its animation, and is silent", async () => {
  const around = document.body.appendChild(document.createElement("div"));
  around.style.cssText = "position: relative; width: 200px; height: 400px";
  const root = createRoot(around);
  let tick = () => {};
  const highlightProgress = {
    value: 0,
    onTick: (listener: () => void) => ((tick = listener), () => (tick = () => {})),
  };
  const show = (change: Partial<OutlinePainterData>) =>
    root.render(createElement(Painting, { painter: new OutlinePainter({ ...data, highlightProgress, ...change }) }));
  const colourAt = (x: number, y: number) => {
    const canvas = around.querySelector("canvas");
    const place = [(x + 5) * devicePixelRatio, (y + 5) * devicePixelRatio] as const;
    return canvas && [...canvas.getContext("2d")!.getImageData(...place, 1, 1).data].join(" ");
  };
  show({});
  await expect.poll(() => colourAt(50, 100)).toBe(white);
  expect(around.querySelector("canvas")!.ariaHidden).toBe("true");
  show({ showScanHighlight: true });
  await expect.poll(() => colourAt(20, 100)).toBe(green);
  highlightProgress.value = 0.5;
  tick();
  expect(colourAt(20, 100)).toBe(white);
  show({ hidden: true });
  await expect.poll(() => colourAt(50, 100)).toBe(nothing);
  root.unmount();
  around.remove();
});
