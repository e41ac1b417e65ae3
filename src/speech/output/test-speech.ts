import { ConfigManager } from "../../core/configuration/config-manager.ts";
import { defaultVoiceConfig, type VoiceConfig } from "../../core/configuration/voice-config.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { SystemEventManager } from "../../core/events/system-event-manager.ts";
import { PreferenceStore } from "../../core/storage/preference-store.ts";
import type { MethodChannels } from "../../platform/channels.ts";
import { createTestPhone } from "../../platform/simulated/test-phone.ts";
import type { Preferences } from "../../platform/stores/preferences.ts";
import { AudioSessionCoordinator } from "../input/audio-session-coordinator.ts";
import { DeviceSpeechSynthesizerManager } from "./device-speech-synthesizer-manager.ts";
import { InstalledEngines, TtsEngineChannel } from "./voices/installed-engines.ts";

/** Speech output on a simulated phone, with all that it listens to. `preferences` take the place of the phone's. */
export async function createTestSpeech(voice: Partial<VoiceConfig> = {}, preferences?: Preferences) {
  const phone = await createTestPhone();
  const { platform } = phone;
  const config = new ConfigManager(new PreferenceStore(async () => preferences ?? platform.openPreferences()), () => ({
    currentState: undefined,
    onAuthState: () => () => {},
  }));
  await config.initialize();
  await config.updateConfigDomain("voice", { ...defaultVoiceConfig, rate: 0.5, ...voice });
  const bus = new AppEventBusService();
  bus.initialise();
  new SystemEventManager(platform.system, platform.audioSession, () => bus).initialise();
  const engines = new InstalledEngines(new TtsEngineChannel(platform.channels));
  const coordinator = new AudioSessionCoordinator();
  const manager = new DeviceSpeechSynthesizerManager(platform.channels, engines, config, coordinator, bus);
  return { phone, channels: platform.channels as MethodChannels, config, engines, coordinator, manager };
}
