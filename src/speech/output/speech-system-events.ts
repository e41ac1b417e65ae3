import type { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { logOf } from "../../core/print.ts";
import type { SpeechPlayer } from "./speech-player.ts";

const log = logOf("TTSManager");

/** A headset reports several devices one after the other. */
const devicesSettleTime = 500;

/** What speech output has to know of the phone. Returns the way to stop listening. */
export function followSystemEvents(bus: AppEventBusService, player: SpeechPlayer, configureAudioSession: () => void) {
  let devicesTimer: ReturnType<typeof setTimeout> | undefined;

  const interruptionEnded = () => {
    log("音频中断结束，重新配置音频会话");
    configureAudioSession();
    player.interruptionEnded();
  };
  const endListening = bus.eventsOfType("technical", ({ name, data }) => {
    if (name === "app_lifecycle_resumed") void player.resumed().then(configureAudioSession);
    if (name === "audio_interruption_ended") interruptionEnded();
    if (name === "audio_interruption_began") {
      // The end of an interruption travels under the same name.
      if (data["begin"] === false) return interruptionEnded();
      log("音频中断开始");
      player.interruptionBegan();
    }
    if (name === "audio_devices_changed") {
      const { devices_added: added, devices_removed: removed } = data as Record<string, unknown[] | undefined>;
      if (!added?.length && !removed?.length) return;
      clearTimeout(devicesTimer);
      devicesTimer = setTimeout(() => {
        log("音频设备变化（防抖后），重新配置音频会话");
        configureAudioSession();
      }, devicesSettleTime);
    }
  });
  return () => {
    clearTimeout(devicesTimer);
    endListening();
  };
}
