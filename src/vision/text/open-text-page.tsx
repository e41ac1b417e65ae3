import { Assistant } from "../../agents/assistant.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { CameraService } from "../camera/camera-service.ts";
import { ReaderAgent } from "../reading/reader-agent.ts";
import type { OpenSubPage } from "../recognition/recognition-sub-page.ts";
import { TextScannerScreen } from "./text-scanner-screen.tsx";

export const openSubPage: OpenSubPage = ({ get }) => {
  const services = {
    assistant: get(Assistant),
    reader: get(ReaderAgent),
    camera: get(CameraService),
    events: get(AppEventBusService),
  };
  return ({ tab }) => <TextScannerScreen tab={tab} services={services} />;
};
