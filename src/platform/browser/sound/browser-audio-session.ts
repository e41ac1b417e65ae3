import type { AudioDevice, AudioDevicesChange, AudioSession } from "../../sound/audio-session.ts";

/** The browser mixes sound by itself and tells of devices only in the roughest way. */
export class BrowserAudioSession implements AudioSession {
  async setConfiguration() {}

  /** Asked for before each recording and at the start, to choose where sound goes. The browser chooses, and a list can take it a second. */
  async getDevices() {
    return [];
  }

  onInterruption() {
    return () => {};
  }

  onDevicesChange(listener: (change: AudioDevicesChange) => void) {
    let known = listDevices();
    const compare = async () => {
      const before = await known;
      known = listDevices();
      const now = await known;
      const missingIn = (list: AudioDevice[]) => (device: AudioDevice) => !list.some(({ id }) => id === device.id);
      const change = { added: now.filter(missingIn(before)), removed: before.filter(missingIn(now)) };
      if (change.added.length + change.removed.length > 0) listener(change);
    };
    const hear = () => void compare();
    navigator.mediaDevices?.addEventListener("devicechange", hear);
    return () => navigator.mediaDevices?.removeEventListener("devicechange", hear);
  }
}

async function listDevices() {
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? [];
  return devices.filter(({ kind }) => kind !== "videoinput").map(toAudioDevice);
}

function toAudioDevice({ deviceId, label, kind }: MediaDeviceInfo): AudioDevice {
  const isInput = kind === "audioinput";
  const isHeadset = /head|earphone|耳机/i.test(label);
  return {
    id: `${kind} ${deviceId}`,
    name: label,
    type: isHeadset ? (isInput ? "headsetMic" : "wiredHeadphones") : isInput ? "builtInMic" : "builtInSpeaker",
    isInput,
    isOutput: !isInput,
  };
}
