/** Samples between -1 and 1, as the detector takes them. */
export const toFloats = (pcm: Int16Array) => Float32Array.from(pcm, (sample) => sample / 32768);

/** Loud samples beyond the range are cut, not wrapped. */
export const toPcm16 = (samples: Float32Array) =>
  Int16Array.from(samples, (sample) => Math.max(-32768, Math.min(32767, Math.round(sample * 32767))));
