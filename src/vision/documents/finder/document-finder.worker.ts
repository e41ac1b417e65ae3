import { env } from "onnxruntime-web/wasm";
import wasmUrl from "onnxruntime-web/ort-wasm-simd-threaded.wasm?url";
import { InTurn } from "../../../platform/waiting/in-turn.ts";
import { serveFunctions } from "../../../platform/workers/serve-functions.ts";
import { DocumentFinder } from "./document-finder.ts";
import modelUrl from "./document-finder.onnx?url";
import { PulledPictures } from "./pulled-pictures.ts";
import { squarePhoto, type SquarePicture } from "./square-picture.ts";

env.wasm.wasmPaths = { wasm: wasmUrl };
env.wasm.numThreads = 1;

let finder: Promise<DocumentFinder> | undefined;
let camera: PulledPictures | undefined;
const searches = new InTurn();

function loaded() {
  finder ??= loadFinder().catch((error: unknown) => {
    finder = undefined;
    throw error;
  });
  return finder;
}

async function loadFinder() {
  const answer = await fetch(modelUrl);
  if (!answer.ok) throw new Error(`The model didn't come: ${answer.status}`);
  return DocumentFinder.load(new Uint8Array(await answer.arrayBuffer()));
}

/** A photo waits for the live picture under way. */
const find = (rgb: Uint8Array, size?: Omit<SquarePicture, "rgb">) =>
  searches.do(async () => (await loaded()).find(rgb, size));

async function search({ rgb, width, height }: SquarePicture) {
  const began = performance.now();
  const documents = (await find(rgb, { width, height })) ?? [];
  return { documents, width, height, milliseconds: performance.now() - began };
}

const functions = {
  /** Whether it worked. A failed start of the runtime stays with this worker: only another one can try again. */
  load: () =>
    loaded().then(
      () => true,
      () => false,
    ),
  /** @param rgb 640 × 640 × 3 bytes: an upright picture scaled to fit, black around it */
  find: (rgb: Uint8Array) => find(rgb),
  /** Nothing for what is no readable picture. */
  findInPhoto: async (photo: Blob) => {
    const picture = await squarePhoto(photo);
    return picture && search(picture);
  },
  /** From now on `look` pulls its pictures here. */
  watch: (port: MessagePort) => {
    camera?.close();
    camera = new PulledPictures(port);
  },
  /** At the newest live picture; nothing when none comes. */
  look: async () => {
    const picture = await camera?.next();
    return picture && search(picture);
  },
  rest: () => {
    camera?.close();
    camera = undefined;
  },
};
export type DocumentFinderFunctions = typeof functions;

serveFunctions(functions);
