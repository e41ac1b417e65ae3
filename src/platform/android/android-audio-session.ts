import type { SoundSource } from "../browser/microphone/sound-source.ts";
import { Listeners } from "../listeners.ts";
import type { AudioDevice, AudioDevicesChange, AudioInterruption, AudioSession } from "../sound/audio-session.ts";
import type { Host } from "./host.ts";

type SessionEvent = { readonly interruption?: boolean; readonly devices?: AudioDevicesChange };

/** The phone's sound, which a recording asks for and a call takes away. */
export class AndroidAudioSession implements AudioSession {
  private readonly interruptions = new Listeners<AudioInterruption>();
  private readonly deviceChanges = new Listeners<AudioDevicesChange>();

  constructor(private readonly host: Host) {
    host.listen("host/audio_events", ({ interruption, devices }: SessionEvent) => {
      if (interruption !== undefined) this.interruptions.tell({ begin: interruption, type: "pause" });
      if (devices) this.deviceChanges.tell(devices);
    });
  }

  async setConfiguration(configuration: Record<string, unknown>) {
    await this.host.call("host/audio", "setConfiguration", configuration);
  }

  getDevices() {
    return this.host.call<AudioDevice[]>("host/audio", "getDevices");
  }

  readonly onInterruption = this.interruptions.add;
  readonly onDevicesChange = this.deviceChanges.add;

  /** The same sound, with the phone to itself while it records. */
  recording(sound: SoundSource): SoundSource {
    const setRecording = (isRecording: boolean) => this.host.call("host/audio", "setRecording", { isRecording });
    return {
      open: async (settings, listener) => {
        await setRecording(true);
        try {
          const switchOff = await sound.open(settings, {
            samples: (samples) => listener.samples(samples),
            lost: (error) => {
              setRecording(false).catch(() => {});
              listener.lost(error);
            },
          });
          return async () => {
            try {
              await switchOff();
            } finally {
              await setRecording(false);
            }
          };
        } catch (error) {
          await setRecording(false);
          throw error;
        }
      },
    };
  }
}
