import { Assistant } from "../../../agents/assistant.ts";
import { featureUsageKey } from "../../../core/feature-usage.ts";
import { SoundPlayer } from "../../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import { CameraService } from "../../camera/camera-service.ts";
import { LookoutAgent } from "../../lookout/lookout-agent.ts";
import type { OpenSubPage } from "../../modes/recognition-sub-page.ts";
import { ImageRecognitionScreen } from "./image-recognition-screen.tsx";
import { subPageUsage } from "../../modes/sub-page-usage.ts";

export const openSubPage: OpenSubPage = ({ get }) => {
  const services = {
    camera: get(CameraService),
    assistant: get(Assistant),
    lookout: get(LookoutAgent),
    sounds: get(SoundPlayer),
    vibration: get(VibrateService),
    usage: subPageUsage(get(featureUsageKey)),
  };
  return ({ tab }) => <ImageRecognitionScreen tab={tab} services={services} />;
};
