// The audio thread has globals of its own, which TypeScript's library for pages does not know.
declare const registerProcessor: (name: string, processor: new () => unknown) => void;
declare const AudioWorkletProcessor: new () => { readonly port: MessagePort };

/** 64 ms at 16 kHz: long enough to leave the page in peace, short enough to hear the end of a word at once. */
const blockLength = 1024;

class Recorder extends AudioWorkletProcessor {
  private block = new Int16Array(blockLength);
  private filled = 0;
  private isRunning = true;

  constructor() {
    super();
    // Any message asks for the end: what is left goes out, then an empty block.
    this.port.onmessage = () => {
      this.isRunning = false;
      if (this.filled > 0) this.port.postMessage(this.block.slice(0, this.filled));
      this.port.postMessage(new Int16Array(0));
    };
  }

  process([input]: Float32Array[][]) {
    if (!this.isRunning) return false;
    for (const sample of input?.[0] ?? []) {
      this.block[this.filled++] = Math.max(-32768, Math.min(32767, Math.round(sample * 32768)));
      if (this.filled < blockLength) continue;
      this.port.postMessage(this.block, [this.block.buffer]);
      this.block = new Int16Array(blockLength);
      this.filled = 0;
    }
    return true;
  }
}

registerProcessor("recorder", Recorder);
