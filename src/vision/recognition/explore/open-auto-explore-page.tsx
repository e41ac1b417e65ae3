import { Assistant } from "../../../agents/assistant.ts";
import { featureUsageKey } from "../../../core/feature-usage.ts";
import { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import { CameraService } from "../../camera/camera-service.ts";
import { ExploreAgent } from "../../explore/explore-agent.ts";
import type { OpenSubPage } from "../../modes/recognition-sub-page.ts";
import { AutoExploreScreen } from "./auto-explore-screen.tsx";
import { subPageUsage } from "../../modes/sub-page-usage.ts";

export const openSubPage: OpenSubPage = ({ get }) => {
  const services = {
    camera: get(CameraService),
    assistant: get(Assistant),
    explorer: get(ExploreAgent),
    vibration: get(VibrateService),
    usage: subPageUsage(get(featureUsageKey)),
  };
  return ({ tab }) => <AutoExploreScreen tab={tab} services={services} />;
};
