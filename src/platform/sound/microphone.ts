export type StreamRecorderConfiguration = {
  readonly encoder: "pcm16bits";
  readonly sampleRate: 16000;
  readonly numChannels: 1;
  readonly bitRate: number;
  readonly autoGain: boolean;
  readonly echoCancel: boolean;
  readonly noiseSuppress: boolean;
  /** What a call or another app's sound does to the stream. */
  readonly audioInterruption: "pause";
  readonly androidConfig: {
    readonly audioSource: "voiceRecognition";
    readonly audioManagerMode: "modeNormal";
    readonly speakerphone: boolean;
    readonly manageBluetooth: boolean;
    readonly useLegacy: boolean;
    readonly muteAudio: boolean;
  };
};

export type StreamRecorderListener = {
  /** Raw signed 16-bit little-endian samples. */
  frame(bytes: Uint8Array<ArrayBuffer>): void;
  error(error: unknown): void;
  /** Comes once, after the last frame. */
  done(): void;
};

/** Records into a file in AAC with ADTS frames. */
export interface FileRecorder {
  /** Gets ready without asking for the permission. */
  open(): Promise<void>;
  /** `lost`: the microphone was taken away; what was said until then is still there. */
  start(path: string, lost?: () => void): Promise<void>;
  /** Switches the microphone off first, and tells of it. Ends with the whole file written; the path, or none when nothing was recorded. */
  stop(microphoneOff?: () => void): Promise<string | undefined>;
}

/** Hands over raw PCM while it records. */
export interface StreamRecorder {
  start(configuration: StreamRecorderConfiguration, listener: StreamRecorderListener): Promise<void>;
  /** The last frames still arrive, then `done`. */
  stop(): Promise<void>;
  /** No frame arrives any more, only `done`. */
  cancel(): Promise<void>;
  dispose(): Promise<void>;
}

export interface Microphone {
  createFileRecorder(): FileRecorder;
  createStreamRecorder(): StreamRecorder;
  /** Loads what the end of the first recording would else have to wait for. */
  warmUp(): void;
}
