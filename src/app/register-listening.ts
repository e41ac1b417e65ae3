import { httpClientKey } from "../core/cloud/http-client.ts";
import { AppEventBusService } from "../core/events/app-event-bus-service.ts";
import type { ServiceRegistry } from "../core/service-registry.ts";
import { NavigationTtsHelper } from "../navigation/guidance/navigation-tts-helper.ts";
import { NavigationVibrationHelper } from "../navigation/guidance/navigation-vibration-helper.ts";
import { IntentExecutor } from "../navigation/intent/intent-executor.ts";
import { NavigationIntentRecognitionService } from "../navigation/intent/navigation-intent-recognition-service.ts";
import { AmapNativeService } from "../positioning/amap-native-service.ts";
import type { Platform } from "../platform/platform.ts";
import { AudioSessionCoordinator, configureRecordingSession } from "../speech/input/audio-session-coordinator.ts";
import { SpeechRecognitionClient } from "../speech/input/recognition/speech-recognition-client.ts";
import { RecordedSpeech } from "../speech/input/recorded-speech.ts";
import { RecordingManager } from "../speech/input/recording-manager.ts";
import { PcmToAac } from "../speech/input/recording/pcm-to-aac.ts";
import { VadDetectors } from "../speech/input/voice-activity/vad-detectors.ts";
import { VoiceInputController } from "../speech/input/voice-input-controller.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { SystemSound } from "../speech/sounds/system-sound.ts";
import { VibrateService } from "../speech/sounds/vibrate-service.ts";
import { NavigationActionExecutor } from "../navigation/voice-button/navigation-action.ts";
import { VoiceInteractionService } from "../navigation/voice-button/voice-interaction-service.ts";

export function createRecordingManager(registry: ServiceRegistry, platform: Platform) {
  const { microphone, permissions, files, assets, channels, audioSession } = platform;
  return new RecordingManager({
    microphone,
    permissions,
    files,
    coordinator: registry.resolve(AudioSessionCoordinator),
    configureSession: (mode) => configureRecordingSession(audioSession, mode),
    events: registry.resolve(AppEventBusService),
    detectors: new VadDetectors(files, assets),
    converter: new PcmToAac(channels, files),
  });
}

/** What turns recordings into words, and words into what the user wants. */
export function registerListening(registry: ServiceRegistry, { files, connectivity }: Platform) {
  const get = registry.resolve.bind(registry) as ServiceRegistry["resolve"];
  registry.registerLazySingleton(
    VoiceInputController,
    () =>
      new VoiceInputController({
        recorder: get(RecordingManager),
        speech: get(DeviceSpeechSynthesizerManager).createSynthesizer(),
        recordedSpeech: new RecordedSpeech(new SpeechRecognitionClient(get(httpClientKey), files, connectivity), files),
        events: get(AppEventBusService),
      }),
  );
  registry.registerLazySingleton(
    NavigationIntentRecognitionService,
    () => new NavigationIntentRecognitionService(get(httpClientKey), files, connectivity),
  );
}

/** Each screen with a voice button has its own, and disposes of it. */
export function createVoiceInteraction(registry: ServiceRegistry) {
  const voice = new NavigationTtsHelper(registry.resolve(DeviceSpeechSynthesizerManager).createSynthesizer());
  return new VoiceInteractionService({
    input: registry.resolve(VoiceInputController),
    recognition: registry.resolve(NavigationIntentRecognitionService),
    voice,
    vibration: new NavigationVibrationHelper(registry.resolve(VibrateService)),
    sounds: registry.resolve(SystemSound),
    executor: new NavigationActionExecutor(new IntentExecutor(voice, registry.resolve(AmapNativeService))),
  });
}
