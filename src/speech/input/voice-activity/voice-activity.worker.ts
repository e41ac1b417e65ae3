import { printed, writeFile } from "./node-files.ts"; // first: the package looks for Node when it is loaded
import createModule from "sherpa-onnx/sherpa-onnx-wasm-nodejs.js";
import voiceActivity, { type Detector } from "sherpa-onnx/sherpa-onnx-vad.js";
import wasmUrl from "sherpa-onnx/sherpa-onnx-wasm-nodejs.wasm?url";
import { toFloats, toPcm16 } from "./pcm16.ts";

export type DetectorRequest = { readonly id: number; readonly detector: number } & (
  | { readonly type: "create"; readonly model: Uint8Array }
  | { readonly type: "accept"; readonly samples: Int16Array }
  | { readonly type: "flush" }
  | { readonly type: "release" }
);

export type Heard = {
  /** Somebody is speaking now. */
  readonly isSpeech: boolean;
  /** Utterances that have ended since the last call: their samples, and where they began. */
  readonly segments: readonly { readonly start: number; readonly samples: Int16Array<ArrayBuffer> }[];
};
export type DetectorReply = { readonly id: number } & ({ readonly heard?: Heard } | { readonly error: string });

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

function hear(detector: Detector): Heard {
  const segments = [];
  while (!detector.isEmpty()) {
    const { start, samples } = detector.front();
    detector.pop();
    segments.push({ start, samples: toPcm16(samples) });
  }
  return { isSpeech: detector.isDetected(), segments };
}

async function answer(request: DetectorRequest): Promise<Heard | undefined> {
  if (request.type === "create") {
    detectors.set(request.detector, await create(request.model));
    return undefined;
  }
  const detector = detectors.get(request.detector);
  if (!detector) throw new Error("This detector has been released");
  if (request.type === "release") {
    detectors.delete(request.detector);
    detector.free();
    return undefined;
  }
  if (request.type === "flush") detector.flush();
  else detector.acceptWaveform(toFloats(request.samples));
  return hear(detector);
}

onmessage = async ({ data }: MessageEvent<DetectorRequest>) => {
  const { id } = data;
  try {
    const heard = await answer(data);
    const transfer = heard?.segments.map(({ samples }) => samples.buffer) ?? [];
    postMessage({ id, ...(heard && { heard }) } satisfies DetectorReply, { transfer });
  } catch (error) {
    postMessage({ id, error: String(error) } satisfies DetectorReply);
  }
};
