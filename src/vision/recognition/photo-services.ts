import { Assistant } from "../../agents/assistant.ts";
import { featureUsageKey } from "../../core/feature-usage.ts";
import { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import type { FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import type { AskingServices } from "../asking/asking-bloc.ts";
import { CameraService } from "../camera/camera-service.ts";
import { LookoutAgent } from "../lookout/lookout-agent.ts";
import { subPageUsage } from "../modes/sub-page-usage.ts";

/** What the pages work with that take a photo and have it described. */
export type PhotoServices = AskingServices & {
  readonly camera: CameraService;
  readonly lookout: LookoutAgent;
  readonly sounds: SoundPlayer;
};

export const photoServices = ({ get }: FeatureSurroundings): PhotoServices => ({
  camera: get(CameraService),
  assistant: get(Assistant),
  lookout: get(LookoutAgent),
  sounds: get(SoundPlayer),
  vibration: get(VibrateService),
  usage: subPageUsage(get(featureUsageKey)),
});
