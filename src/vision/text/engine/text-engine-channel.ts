import type { MethodChannels } from "../../../platform/channels.ts";
import type { Files } from "../../../platform/stores/files.ts";
import { FunctionWorker } from "../../../platform/workers/function-worker.ts";
import type { Picture } from "./picture.ts";
import type { TextEngineFunctions } from "./text-engine.worker.ts";

export const textEngineChannel = "paddle_ocr_plugin";

/** Upright pixels, of three or four bytes each. They change hands. */
export type TextPicture = {
  readonly imageData: Picture["pixels"];
  readonly width: number;
  readonly height: number;
  readonly format: "rgb" | "rgba";
  readonly rotation: 0;
};

/** The models come over the wire at the first use. */
export const loadLimit = 120_000;
/** A leaflet on a slow phone. */
export const readLimit = 60_000;
const idleLimit = 60_000;

/** Reads text in a worker of its own, in the place of a phone's own engine. Returns that worker. */
export function provideTextEngine(channels: Pick<MethodChannels, "provide">, files: Pick<Files, "blob">) {
  const open = () => new Worker(new URL("./text-engine.worker.ts", import.meta.url), { type: "module" });
  const worker = new FunctionWorker<TextEngineFunctions>("The text engine", open, {
    limit: loadLimit + readLimit,
    idleLimit,
  });
  channels.provide(textEngineChannel, {
    initialize: async () => {
      await worker.call.load();
      return true;
    },
    recognizeText: ({ imageData: pixels, width, height }: TextPicture) =>
      worker.with({ transfer: [pixels.buffer] }).readPicture({ pixels, width, height }),
    recognizeTextFromFile: async ({ filePath }: { filePath: string }) =>
      worker.call.readFile(await files.blob(filePath)),
    classifyDocOrientation: async ({ filePath }: { filePath: string }) =>
      worker.call.orientationOf(await files.blob(filePath)),
  });
  return worker;
}
