import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Channels } from "../../platform/channels.ts";

const channel = "system_sound";
const startCue = "assets/sounds/voice-input-start.aac";
const endCue = "assets/sounds/voice-input-end.aac";

/** The microphone's cues. No caller fails because of a missing sound. */
export class SystemSound {
  constructor(private readonly channels: Channels) {}

  /** With `waitUntilFinished` it ends when the cue has been heard, so that a recording does not hear it. */
  playMicOn = (waitUntilFinished: boolean) => this.play("playMicOn", startCue, waitUntilFinished);
  playMicOff = () => this.play("playMicOff", endCue);
  playVadSpeechEnd = () => this.play("playVadSpeechEnd", endCue);

  async dispose() {
    await this.channels.invoke(channel, "dispose").catch(() => {});
  }

  private async play(name: string, asset: string, waitUntilFinished = false) {
    try {
      await this.channels.invoke(channel, "play", { asset, waitUntilFinished });
    } catch (error) {
      print(() => `SystemSound: ${name} failed: ${printed(error)}`);
    }
  }
}
