import { Assistant } from "../../agents/assistant.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { CameraService } from "../camera/camera-service.ts";
import { ReaderAgent } from "../reading/reader-agent.ts";
import type { OpenSubPage } from "../recognition/recognition-sub-page.ts";
import { AndroidDocumentDetector } from "./android-document-detector.ts";
import { DocumentScannerScreen } from "./document-scanner-screen.tsx";

export const openSubPage: OpenSubPage = ({ get }) => {
  const services = {
    assistant: get(Assistant),
    reader: get(ReaderAgent),
    camera: get(CameraService),
    events: get(AppEventBusService),
    detector: get(AndroidDocumentDetector),
  };
  return ({ tab }) => <DocumentScannerScreen tab={tab} services={services} />;
};
