// Node can't load TypeScript by itself in a worker thread.
import { setFlagsFromString } from "node:v8";
import { parentPort } from "node:worker_threads";
import { register } from "tsx/esm/api";

// The functions of a browser's worker.
globalThis.addEventListener = parentPort.addEventListener.bind(parentPort);
globalThis.postMessage = (message, { transfer } = {}) => parentPort.postMessage(message, transfer);
globalThis.reportError = (error) => {
  throw error;
};

// Each task that compiles the models' runtime takes memory, a hundred megabytes in all, and saves no time worth it.
setFlagsFromString("--wasm-num-compilation-tasks=2");

register();
await import("./eye.worker.ts");
