import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import { speechUtterance } from "../../speech/output/speech-utterance.ts";

/** The sentences of one reply on their way to the ear. */
export class SpeechQueue {
  private pending = 0;
  private isFinished = false;

  constructor(
    private readonly synthesizer: Pick<DeviceSpeechSynthesizer, "enqueuePlayItem">,
    /** Called once: when the last sentence has ended, or when the queue is given up. */
    private onAllDone: (() => void) | undefined,
    /** The last sentence so far has been heard, and more will come. */
    private readonly onPause: () => void,
  ) {}

  get isEmpty() {
    return this.pending === 0;
  }

  speak(text: string, onHeard: () => void) {
    this.pending++;
    this.synthesizer.enqueuePlayItem(speechUtterance(text), (interrupted) => {
      this.pending--;
      if (!interrupted) onHeard();
      this.checkAllDone();
      if (this.pending === 0 && this.onAllDone && !interrupted) this.onPause();
    });
  }

  /** No more sentences will come. */
  finish() {
    this.isFinished = true;
    this.checkAllDone();
  }

  cancel() {
    const done = this.onAllDone;
    this.onAllDone = undefined;
    done?.();
  }

  private checkAllDone() {
    if (this.isFinished && this.pending === 0) this.cancel();
  }
}
