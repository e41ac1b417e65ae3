import { MethodChannels } from "../../src/platform/channels.ts";
import type { CameraFilm } from "../../src/platform/simulated/camera/camera-films.ts";
import { provideTextEngine } from "../../src/vision/text/engine/text-engine-channel.ts";
import { PaddleOcrPlugin } from "../../src/vision/text/paddle-ocr-plugin.ts";
import { inReadingOrder, joinLines } from "../../src/vision/text/reading-order.ts";
import { spokenText } from "../../src/vision/text/spoken-text.ts";
import { drawLeaflet, drawPhoto, filmPicture, takePicture, type View } from "../../src/vision/text/test-pictures.ts";
import { numbersIn, photographSheet } from "./random-sheets.ts";

const channels = new MethodChannels();
const photos = new Map<string, Blob>();
provideTextEngine(channels, {
  files: { blob: async (name) => photos.get(name)! },
  frames: { connect: () => new MessageChannel().port1 },
  device: { memory: 8 },
});
const plugin = new PaddleOcrPlugin(channels);

async function timed<T>(work: () => Promise<T>) {
  const began = performance.now();
  const answer = await work();
  return { answer, milliseconds: Math.round(performance.now() - began) };
}

async function read(picture: ReturnType<typeof takePicture>) {
  const { width, height, pixels: imageData } = picture;
  const image = { imageData, width, height, format: "rgba", rotation: 0 } as const;
  const { answer, milliseconds } = await timed(() => plugin.recognizeText(image));
  const lines = inReadingOrder(answer);
  return { text: joinLines(lines.map(({ text }) => text)), spoken: spokenText(lines), milliseconds };
}

/** What a sheet's reader would hear of its numbers: those that don't stand on it, and how many are missing. */
async function readNumbers(seed: number) {
  const { picture, numbers } = photographSheet(seed);
  const { spoken, milliseconds } = await read(picture);
  const left = [...numbers];
  const wrong = numbersIn(spoken).filter((number) => {
    const at = left.indexOf(number);
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
  return { spoken, wrong, missing: left, count: numbers.length, milliseconds };
}

const reading = {
  load: () => timed(() => plugin.initialize()),
  film: (film: CameraFilm, view: View, seconds: number) => read(filmPicture(film, view, seconds)),
  numbers: readNumbers,
  leaflet: (view: View) => read(takePicture(drawLeaflet, view)),
  photo: async (base64: string, view: View) => {
    const photo = await createImageBitmap(new Blob([Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))]));
    return read(takePicture((pencil) => drawPhoto(pencil, photo), view));
  },
};
export type Reading = typeof reading;

Object.assign(globalThis, { reading });
