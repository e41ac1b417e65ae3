declare module "sherpa-onnx/sherpa-onnx-wasm-nodejs.js" {
  const createModule: (module: { wasmBinary: Uint8Array }) => Promise<unknown>;
  export default createModule;
}

declare module "sherpa-onnx/sherpa-onnx-vad.js" {
  export type Detector = {
    /** 0 when the library refused the configuration or the model: it throws nothing. */
    readonly handle: number;
    acceptWaveform(samples: Float32Array): void;
    isDetected(): boolean;
    isEmpty(): boolean;
    front(): { start: number; samples: Float32Array };
    pop(): void;
    flush(): void;
    free(): void;
  };
  const api: { createVad(module: unknown, configuration: object): Detector };
  export default api;
}
