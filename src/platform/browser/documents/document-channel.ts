import { PlatformError, type MethodChannels } from "../../channels.ts";
import type { Files } from "../../stores/files.ts";
import { FunctionWorker } from "../../workers/function-worker.ts";
import type { PhotoFunctions } from "./photo.worker.ts";

/** In milliseconds: a slow phone takes its time with a large photo. */
const photoWorkLimit = 30_000;

/** The corners are parts of the upright photo, from 0 to 1. */
type Cut = {
  readonly inputPath: string;
  readonly outputPath: string;
  readonly topLeftX: number;
  readonly topLeftY: number;
  readonly topRightX: number;
  readonly topRightY: number;
  readonly bottomRightX: number;
  readonly bottomRightY: number;
  readonly bottomLeftX: number;
  readonly bottomLeftY: number;
  readonly expandRatio: number;
};
type Rotation = { readonly filePath: string; readonly degrees: number };

export function photoWorker() {
  const open = () => new Worker(new URL("./photo.worker.ts", import.meta.url), { type: "module" });
  return new FunctionWorker<PhotoFunctions>("The photo worker", open, { limit: photoWorkLimit, idleLimit: 30_000 });
}

/** Cuts pages out of photos and turns photos. Only the files' names and handles pass through the page. */
export function provideDocumentDetection(channels: MethodChannels, files: Files, worker = photoWorker()) {
  /** The new file stands under its name once it is whole. */
  const save = async (path: string, make: () => Promise<Blob>) => {
    try {
      await files.write(path, await make());
      return path;
    } catch (error) {
      const { name, message } = error as Error;
      throw new PlatformError(name, message);
    }
  };
  channels.provide("document_detection", {
    cropDocument: ({ inputPath, outputPath, expandRatio, ...cut }: Cut) =>
      save(outputPath, async () => {
        const photo = await files.blob(inputPath);
        return worker.call.cutOutPage(
          photo,
          [
            [cut.topLeftX, cut.topLeftY],
            [cut.topRightX, cut.topRightY],
            [cut.bottomRightX, cut.bottomRightY],
            [cut.bottomLeftX, cut.bottomLeftY],
          ],
          expandRatio,
        );
      }),
    rotateImage: ({ filePath, degrees }: Rotation) =>
      save(filePath, async () => worker.call.rotate(await files.blob(filePath), degrees)),
  });
}
