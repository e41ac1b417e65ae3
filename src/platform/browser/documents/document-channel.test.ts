import { expect, onTestFinished, test } from "vitest";
import { MethodChannels } from "../../channels.ts";
import { pictureToTable, type PhoneOverTable } from "../../simulated/camera/phone-over-table.ts";
import { drawSheetOnTable, tableSheets } from "../../simulated/camera/sheet-on-table.ts";
import type { Files } from "../../stores/files.ts";
import { PrivateFiles } from "../stores/private-files.ts";
import { photoWorker, provideDocumentDetection } from "./document-channel.ts";
import { invert, move } from "./perspective.ts";

const photoSize = { width: 1440, height: 2560 };
const photoPath = "/temporary/photo.jpg";
const pagePath = "/temporary/page.jpg";

function pencilOf(width: number, height: number) {
  return new OffscreenCanvas(width, height).getContext("2d", { alpha: false, willReadFrequently: true })!;
}

const saved = (g: OffscreenCanvasRenderingContext2D) => g.canvas.convertToBlob({ type: "image/jpeg", quality: 0.9 });

async function open(change: (files: Files) => Files = (files) => files) {
  const files = await PrivateFiles.open(`test-${crypto.randomUUID()}`);
  const channels = new MethodChannels();
  const worker = photoWorker();
  onTestFinished(() => worker.end());
  provideDocumentDetection(channels, change(files), worker);
  const cut = (corners: readonly number[], expandRatio = 0) => {
    const names = ["topLeftX", "topLeftY", "topRightX", "topRightY", "bottomRightX", "bottomRightY", "bottomLeftX", "bottomLeftY"]; // prettier-ignore
    const named = Object.fromEntries(names.map((name, at) => [name, corners[at]]));
    const parameters = { inputPath: photoPath, outputPath: pagePath, ...named, expandRatio, autoRotate: false };
    return channels.invoke("document_detection", "cropDocument", parameters);
  };
  const rotate = (degrees: number) =>
    channels.invoke("document_detection", "rotateImage", { filePath: photoPath, degrees });
  const look = async (path: string) => createImageBitmap(await files.blob(path));
  return { files, worker, cut, rotate, look };
}

function cornersOf({ width, height }: { width: number; height: number }, phone: PhoneOverTable) {
  const toPicture = invert(pictureToTable(phone, photoSize));
  return [-1, 1, 1, -1].flatMap((side, at) => {
    const [x, y] = move(toPicture, [(side * width) / 2, ((at < 2 ? -1 : 1) * height) / 2]);
    return [x / photoSize.width, y / photoSize.height];
  });
}

/** The mean difference of two pictures' brightness, from 0 to 255, `shift` pixels apart. */
function difference(a: OffscreenCanvasRenderingContext2D, b: OffscreenCanvasRenderingContext2D, shift = 0) {
  const { width, height } = a.canvas;
  const [first, second] = [a, b].map((g) => g.getImageData(0, 0, width, height).data);
  let sum = 0;
  for (let at = 0; at < first!.length - shift * 4; at += 4) sum += Math.abs(first![at]! - second![at + shift * 4]!);
  return sum / (width * height);
}

test("a page is cut straight out of a photo that was taken askew", async () => {
  const { files, cut, look } = await open();
  const phone = { x: 0, y: 1, height: 36, turn: 9, leftUp: 8, topUp: -10 };
  const photo = pencilOf(photoSize.width, photoSize.height);
  drawSheetOnTable(photo, "letter", phone);
  await files.write(photoPath, await saved(photo));
  expect(await cut(cornersOf(tableSheets.letter, phone))).toBe(pagePath);

  const page = await look(pagePath);
  expect(page.width / page.height).toBeCloseTo(21 / 29.7, 2);
  const [original, seen] = [pencilOf(1050, 1485), pencilOf(1050, 1485)];
  tableSheets.letter.draw(original);
  seen.drawImage(page, 0, 0, 1050, 1485);
  // A line that rose by 1° would be off by 18 pixels at its end; 3 are enough to be seen.
  expect(difference(original, seen)).toBeLessThan(difference(original, seen, 3) / 2);
});

test("squares and cards keep their shape; more is cut out on request, and white beyond the photo", async () => {
  const { files, cut, look } = await open();
  const photo = pencilOf(photoSize.width, photoSize.height);
  photo.fillStyle = "#800";
  photo.fillRect(0, 0, photoSize.width, photoSize.height);
  await files.write(photoPath, await saved(photo));
  for (const ratio of [1, 1.586]) {
    const sheet = { width: 10 * ratio, height: 10 };
    await cut(cornersOf(sheet, { x: 0, y: 0, height: 32, turn: 20, leftUp: 14, topUp: 12 }));
    const page = await look(pagePath);
    expect(page.width / page.height / ratio).toBeCloseTo(1, 2);
  }
  await cut([0, 0, 0.5, 0, 0.5, 0.5, 0, 0.5], 0.1);
  const page = await look(pagePath);
  expect([page.width, page.height]).toEqual([792, 1408]);
  const seen = pencilOf(page.width, page.height);
  seen.drawImage(page, 0, 0);
  const redAndGreen = (x: number, y: number) => [...seen.getImageData(x, y, 1, 1).data.slice(0, 2)];
  expect(redAndGreen(20, 700)[1]).toBeGreaterThan(240);
  expect(redAndGreen(60, 700)[1]).toBeLessThan(20);
  expect(redAndGreen(780, 1400)[1]).toBeLessThan(20);
});

test("a photo is turned clockwise in its own file", async () => {
  const { files, rotate, look } = await open();
  const photo = pencilOf(80, 40);
  photo.fillStyle = "#fff";
  photo.fillRect(0, 0, 20, 40);
  await files.write(photoPath, await saved(photo));
  expect(await rotate(90)).toBe(photoPath);
  const turned = await look(photoPath);
  expect([turned.width, turned.height]).toEqual([40, 80]);
  const seen = pencilOf(40, 80);
  seen.drawImage(turned, 0, 0);
  expect(seen.getImageData(20, 5, 1, 1).data[0]).toBeGreaterThan(240);
  expect(seen.getImageData(20, 75, 1, 1).data[0]).toBeLessThan(15);
});

test("what can't be done is answered with an error, leaves no file, and the next call works", async () => {
  let isFull = false;
  let isBreaking = false;
  const { files, worker, cut } = await open((real): Files =>
    Object.create(real, {
      write: {
        value: async (path: string, content: Blob) => {
          if (isFull) throw new DOMException("The disk is full", "QuotaExceededError");
          await real.write(path, content);
        },
      },
      blob: {
        value: async (path: string) => {
          const photo = await real.blob(path);
          if (isBreaking) setTimeout(() => worker.end());
          return photo;
        },
      },
    }),
  );
  const whole = [0.1, 0.1, 0.9, 0.1, 0.9, 0.9, 0.1, 0.9];
  await expect(cut(whole)).rejects.toMatchObject({ name: "PlatformError", code: "NotFoundError" });
  await files.write(photoPath, "Dear aunt");
  await expect(cut(whole)).rejects.toThrow("This file is no picture");
  await files.write(photoPath, await saved(pencilOf(400, 600)));
  await expect(cut([0.1, 0.1, 0.4, 0.4, 0.9, 0.9, 0.2, 0.2])).rejects.toThrow("not those of a page");
  await expect(cut([0.9, 0.1, 0.1, 0.1, 0.1, 0.9, 0.9, 0.9])).rejects.toThrow("not those of a page");
  isFull = true;
  await expect(cut(whole)).rejects.toMatchObject({ code: "QuotaExceededError" });
  isFull = false;
  isBreaking = true;
  await expect(cut(whole)).rejects.toThrow("The photo worker was ended");
  isBreaking = false;
  expect(files.exists(pagePath)).toBe(false);
  expect(await cut(whole)).toBe(pagePath);
});
