import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { decode } from "jpeg-js";
import { openedOnce } from "../../src/platform/stores/opened-once.ts";
import { serveFunctions } from "../../src/platform/workers/serve-functions.ts";
import { lightOf } from "./colours.ts";
import { type Pixels, shrink } from "./pixels.ts";
import { type Opened, TextReader } from "./text-reader.ts";
import { findThings } from "./things.ts";

/** Other entries of the package look for a browser. */
const runtime = createRequire(import.meta.url)("onnxruntime-web") as typeof import("onnxruntime-web");
runtime.env.wasm.numThreads = 1;

/** Without these two a session keeps the memory of its largest picture for good. */
const options = { enableCpuMemArena: false, enableMemPattern: false };

const detector = openedOnce(async () =>
  runtime.InferenceSession.create(Uint8Array.from(await readFile(new URL("nanodet-g.onnx", import.meta.url))), options),
);
const reader = openedOnce(() => TextReader.load(runtime, options));

function decoded(jpeg: Uint8Array): Pixels {
  try {
    return decode(jpeg, { useTArray: true, formatAsRGBA: true, tolerantDecoding: false, maxMemoryUsageInMB: 1024 });
  } catch {
    throw Object.assign(new Error("The picture is broken"), { name: "BrokenPicture" });
  }
}

let picture: Pixels | undefined;
let text: Opened | undefined;

function opened<T>(one: T | undefined): T {
  if (!one) throw new Error("No picture is open");
  return one;
}

/** One picture is open at a time. Each function is one short piece of work, so that a look can end between two of them. */
const functions = {
  open(jpeg: Uint8Array, longest: number) {
    text = undefined;
    const full = decoded(jpeg);
    picture = shrink(full, longest);
    const { width, height } = picture;
    return { width, height, scale: full.width / width, ...lightOf(picture) };
  },
  things: async () => findThings(await detector(), runtime.Tensor, opened(picture)),
  async findText(longest: number) {
    text = await (await reader()).open(opened(picture), longest);
    return { lines: text.lines.length, quarters: text.quarters };
  },
  readLine: async (line: number) => (await reader()).read(opened(text), line),
};

export type EyeFunctions = typeof functions;

serveFunctions(functions);
