/*
 * Stands in for the phone's audio session with a fixed speaker and microphone and a headset that
 * can be plugged in and out. Interruptions and device changes happen only when they are called for
 * here, and go straight to the listeners.
 */
import type { AudioDevice, AudioDevicesChange, AudioInterruption, AudioSession } from "../../sound/audio-session.ts";
import { Listeners } from "../../listeners.ts";

const builtIn: AudioDevice[] = [
  { id: "speaker", name: "扬声器", type: "builtInSpeaker", isInput: false, isOutput: true },
  { id: "microphone", name: "麦克风", type: "builtInMic", isInput: true, isOutput: false },
];
const headset: AudioDevice = {
  id: "headset",
  name: "有线耳机",
  type: "wiredHeadphones",
  isInput: false,
  isOutput: true,
};

export class SimulatedAudioSession implements AudioSession {
  private hasHeadset = false;
  private interruptions = new Listeners<AudioInterruption>();
  private deviceChanges = new Listeners<AudioDevicesChange>();

  async setConfiguration() {}

  async getDevices() {
    return this.hasHeadset ? [...builtIn, headset] : builtIn;
  }

  readonly onInterruption = this.interruptions.add;
  readonly onDevicesChange = this.deviceChanges.add;

  setHeadset(isIn: boolean) {
    // Setting the same state again tells nobody. The flag changes before the listeners hear of it,
    // so `getDevices` already gives them the new list.
    if (isIn === this.hasHeadset) return;
    this.hasHeadset = isIn;
    this.deviceChanges.tell(isIn ? { added: [headset], removed: [] } : { added: [], removed: [headset] });
  }

  interrupt(begin: boolean) {
    this.interruptions.tell({ begin, type: "pause" });
  }
}
