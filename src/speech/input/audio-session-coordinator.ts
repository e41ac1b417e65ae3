import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { AudioDeviceType, AudioSession } from "../../platform/sound/audio-session.ts";
import { Listeners } from "../../platform/listeners.ts";

export type AudioSessionEvent = "recordingStarted" | "recordingEnded";

/** Tells speech output when a recording runs. */
export class AudioSessionCoordinator {
  readonly events = new Listeners<AudioSessionEvent>();
  private isActive = false;

  get isRecording() {
    return this.isActive;
  }

  notifyRecordingStarted() {
    if (this.isActive) return;
    this.isActive = true;
    print("AudioSessionCoordinator: 录音开始");
    this.events.tell("recordingStarted");
  }

  notifyRecordingEnded() {
    if (!this.isActive) return;
    this.isActive = false;
    print("AudioSessionCoordinator: 录音结束");
    this.events.tell("recordingEnded");
  }
}

/** "interrupt" silences other apps for a held voice button; everything else mixes with them. */
export type RecordingAudioMode = "mixWithOthers" | "interrupt";

const externalOutputs: readonly AudioDeviceType[] = [
  "wiredHeadset",
  "wiredHeadphones",
  "headsetMic",
  "bluetoothSco",
  "bluetoothA2dp",
  "usbAudio",
  "hdmi",
  "hdmiArc",
  "dock",
  "hearingAid",
];

const categoryOptions = { mixWithOthers: 1, allowBluetooth: 4, defaultToSpeaker: 8, allowBluetoothA2dp: 32 };

/** Prepares the phone's audio for a recording. Answers whether sound comes out of the phone itself. */
export async function configureRecordingSession(session: AudioSession, mode: RecordingAudioMode) {
  const mixes = mode === "mixWithOthers";
  const usesSpeaker = await hasNoExternalOutput(session);
  const configuration = {
    category: "playAndRecord",
    categoryMode: "default",
    categoryOptions:
      categoryOptions.allowBluetooth |
      categoryOptions.allowBluetoothA2dp |
      (mixes ? categoryOptions.mixWithOthers : 0) |
      (usesSpeaker ? categoryOptions.defaultToSpeaker : 0),
    // Usage 2 is voice communication; focus gain 3 lets others go on quietly, 4 silences them.
    androidAudioAttributes: { contentType: "speech", flags: 0, usage: 2 },
    androidAudioFocusGainType: mixes ? 3 : 4,
    androidWillPauseWhenDucked: false,
  };
  await session.setConfiguration(configuration).catch(() => {});
  print(() => `🎙️ 已配置录音音频会话：category=playAndRecord, mode=default, mix=${mixes}, speaker=${usesSpeaker}`);
  return usesSpeaker;
}

async function hasNoExternalOutput(session: AudioSession) {
  try {
    const devices = await session.getDevices();
    return !devices.some(({ isOutput, type }) => isOutput && externalOutputs.includes(type));
  } catch (error) {
    print(() => `⚠️ 获取音频设备失败，回退路由策略: ${printed(error)}`);
    return false;
  }
}
