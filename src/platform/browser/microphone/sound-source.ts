export type SoundSettings = {
  readonly autoGain: boolean;
  readonly echoCancel: boolean;
  readonly noiseSuppress: boolean;
};

export type SoundListener = {
  /** 16 kHz, one channel. */
  samples(samples: Int16Array<ArrayBuffer>): void;
  /** The sound broke off by itself; the source is closed already. */
  lost(error: unknown): void;
};

/** Where a microphone's sound comes from. */
export interface SoundSource {
  /** Begins to hand over samples. Returns the way to switch it off, which ends after the last samples. */
  open(settings: SoundSettings, listener: SoundListener): Promise<() => Promise<void>>;
}
