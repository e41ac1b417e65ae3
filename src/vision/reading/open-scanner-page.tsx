import { Assistant } from "../../agents/assistant.ts";
import { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import type { GetService } from "../../core/service-registry.ts";
import type { TabPageComponent } from "../../ui/tabs/tab-page.ts";
import { CameraService } from "../camera/camera-service.ts";
import { ReaderAgent } from "./reader-agent.ts";
import type { ScannerKind } from "./scanner-kind.ts";
import { ScannerScreen } from "./scanner-screen.tsx";

export function openScannerPage(get: GetService, kind: ScannerKind): TabPageComponent {
  const services = {
    assistant: get(Assistant),
    reader: get(ReaderAgent),
    camera: get(CameraService),
    events: get(AppEventBusService),
  };
  return ({ tab }) => <ScannerScreen tab={tab} kind={kind} services={services} />;
}
