import { printed, writeFile } from "./node-files.ts"; // first: the package looks for Node when it is loaded
import createModule from "sherpa-onnx/sherpa-onnx-wasm-nodejs.js";
import voiceActivity, { type Detector } from "sherpa-onnx/sherpa-onnx-vad.js";
import wasmUrl from "sherpa-onnx/sherpa-onnx-wasm-nodejs.wasm?url";
import { handOver, serveFunctions } from "../../../platform/workers/serve-functions.ts";
import { toFloats, toPcm16 } from "./pcm16.ts";

export type Heard = {
  /** Somebody is speaking now. */
  readonly isSpeech: boolean;
  /** Utterances that have ended since the last call: their samples, and where they began. */
  readonly segments: readonly { readonly start: number; readonly samples: Int16Array<ArrayBuffer> }[];
};

const modelPath = "/silero_vad_v5.onnx";

const configuration = {
  sileroVad: {
    model: modelPath,
    threshold: 0.5,
    minSilenceDuration: 0.35,
    minSpeechDuration: 0.25,
    windowSize: 512,
    maxSpeechDuration: 30,
  },
  sampleRate: 16000,
  numThreads: 1,
  provider: "cpu",
  debug: 0,
  bufferSizeInSeconds: 60,
};

const detectors = new Map<number, Detector>();
let library: Promise<object> | undefined;

async function loadLibrary() {
  const response = await fetch(wasmUrl);
  if (!response.ok) throw new Error(`The voice activity library can't be loaded: ${response.status}`);
  const module = { wasmBinary: new Uint8Array(await response.arrayBuffer()) };
  await createModule(module);
  return module;
}

async function create(model: Uint8Array) {
  library ??= loadLibrary();
  const module = await library.catch((error: unknown) => {
    library = undefined;
    throw error;
  });
  writeFile(modelPath, model);
  const detector = voiceActivity.createVad(module, configuration);
  if (!detector.handle) throw new Error(`The detector can't be created: ${printed.join("").trim()}`);
  return detector;
}

function hear(detector: Detector) {
  const segments: Heard["segments"][number][] = [];
  while (!detector.isEmpty()) {
    const { start, samples } = detector.front();
    detector.pop();
    segments.push({ start, samples: toPcm16(samples) });
  }
  const heard: Heard = { isSpeech: detector.isDetected(), segments };
  return handOver(heard, ...segments.map(({ samples }) => samples.buffer));
}

function detectorOf(id: number) {
  const detector = detectors.get(id);
  if (!detector) throw new Error("This detector has been released");
  return detector;
}

const functions = {
  create: async (id: number, model: Uint8Array<ArrayBuffer>) => void detectors.set(id, await create(model)),
  accept: (id: number, samples: Int16Array<ArrayBuffer>) => {
    const detector = detectorOf(id);
    detector.acceptWaveform(toFloats(samples));
    return hear(detector);
  },
  flush: (id: number) => {
    const detector = detectorOf(id);
    detector.flush();
    return hear(detector);
  },
  release: (id: number) => {
    const detector = detectorOf(id);
    detectors.delete(id);
    detector.free();
  },
};
export type DetectorFunctions = typeof functions;

serveFunctions(functions);
