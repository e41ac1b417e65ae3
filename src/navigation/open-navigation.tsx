import { AppInFront } from "../core/app-in-front.ts";
import { CloudQuestions } from "../core/cloud/cloud-questions.ts";
import type { GetService } from "../core/service-registry.ts";
import { userSpeechKey } from "../core/user-speech.ts";
import { AmapNativeService } from "../positioning/amap-native-service.ts";
import { VoiceInputController } from "../speech/input/voice-input-controller.ts";
import { DeviceSpeechSynthesizerManager } from "../speech/output/device-speech-synthesizer-manager.ts";
import { SystemSound } from "../speech/sounds/system-sound.ts";
import { VibrateService } from "../speech/sounds/vibrate-service.ts";
import { featurePage, type FeatureParts, type FeatureSurroundings } from "../ui/modules/feature-module.ts";
import { NavigationTtsHelper } from "./guidance/navigation-tts-helper.ts";
import { NavigationVibrationHelper } from "./guidance/navigation-vibration-helper.ts";
import { IntentExecutor } from "./intent/intent-executor.ts";
import { NavigationIntentRecognitionService } from "./intent/navigation-intent-recognition-service.ts";
import { NavigationPage } from "./navigation-page.tsx";
import { openPlaces } from "./open-places.tsx";
import { NavigationActionExecutor } from "./voice-button/navigation-action.ts";
import { SpokenNavigationPage } from "./voice-button/spoken-navigation-page.tsx";
import { spokenNavigationRoute } from "./voice-button/spoken-navigation-route.ts";
import { VoiceInteractionService } from "./voice-button/voice-interaction-service.ts";

export function open(surroundings: FeatureSurroundings): FeatureParts {
  const { registry, get, platform } = surroundings;
  registry.registerLazySingleton(
    NavigationIntentRecognitionService,
    () => new NavigationIntentRecognitionService(get(CloudQuestions), platform.files),
  );
  return {
    Tab: NavigationPage,
    pages: [
      featurePage(spokenNavigationRoute, () => (
        <SpokenNavigationPage createVoiceInteraction={() => createVoiceInteraction(get)} speech={get(userSpeechKey)} />
      )),
      ...openPlaces(surroundings, createVoiceInteraction),
    ],
  };
}

/** Each screen with a voice button has its own, and disposes of it. */
export function createVoiceInteraction(get: GetService) {
  const voice = new NavigationTtsHelper(get(DeviceSpeechSynthesizerManager).createSynthesizer());
  return new VoiceInteractionService({
    input: get(VoiceInputController),
    recognition: get(NavigationIntentRecognitionService),
    voice,
    app: get(AppInFront),
    vibration: new NavigationVibrationHelper(get(VibrateService)),
    sounds: get(SystemSound),
    executor: new NavigationActionExecutor(new IntentExecutor(voice, get(AmapNativeService))),
  });
}
