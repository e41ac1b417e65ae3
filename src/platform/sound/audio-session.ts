/**
 * Describes the sound devices of a phone and the events around them, so that code which uses sound
 * can work with any session that keeps to the interface.
 */
export type AudioDevice = { id: string; name: string; type: AudioDeviceType; isInput: boolean; isOutput: boolean };
export type AudioDeviceType =
  | "builtInSpeaker"
  | "builtInMic"
  | "wiredHeadset"
  | "wiredHeadphones"
  | "headsetMic"
  | "bluetoothSco"
  | "bluetoothA2dp"
  | "usbAudio"
  | "hdmi"
  | "hdmiArc"
  | "dock"
  | "hearingAid"
  | "unknown";

export type AudioInterruption = { begin: boolean; type: string };
/**
 * Holds only the devices that came or went, not the whole list, which `getDevices` gives.
 */
export type AudioDevicesChange = { added: AudioDevice[]; removed: AudioDevice[] };

/** How speech, sounds and the microphone share the phone with other apps. */
export interface AudioSession {
  setConfiguration(configuration: Record<string, unknown>): Promise<void>;
  getDevices(): Promise<AudioDevice[]>;
  onInterruption(listener: (interruption: AudioInterruption) => void): () => void;
  onDevicesChange(listener: (change: AudioDevicesChange) => void): () => void;
}
