import { StreamedAnswers } from "../../agents/answers/streamed-answers.ts";
import { Assistant } from "../../agents/assistant.ts";
import { AppFileRepository } from "../../conversations/photos/app-file-repository.ts";
import { ImageSaverService } from "../../conversations/photos/image-saver-service.ts";
import { featureUsageKey } from "../../core/feature-usage.ts";
import { MotionManager } from "../../positioning/motion-manager.ts";
import { DeviceSpeechSynthesizerManager } from "../../speech/output/device-speech-synthesizer-manager.ts";
import { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { DevicePermissions } from "../../ui/permissions/device-permissions.ts";
import { PermissionRequestRecord } from "../../ui/permissions/permission-request-record.ts";
import { CameraService } from "../camera/camera-service.ts";
import { AndroidDocumentDetector } from "../documents/android-document-detector.ts";
import { DocumentDetectionService } from "../documents/document-detection-service.ts";
import { ImageWork } from "../images/image-work.ts";
import type { OpenSubPage } from "../modes/recognition-sub-page.ts";
import { PaddleOcrPlugin } from "../text/paddle-ocr-plugin.ts";
import type { CardScannerServices } from "./card-scanner-bloc.ts";
import { CardScannerScreen } from "./card-scanner-screen.tsx";
import { ImageInterpretationService } from "./image-interpretation-service.ts";
import { subPageUsage } from "../modes/sub-page-usage.ts";

/** Under this name the cards stand in the conversation, as all that is read. */
const reader = { id: "ReaderAgent" };

export const openSubPage: OpenSubPage = ({ get, platform }) => {
  const { files, connectivity } = platform;
  const assistant = get(Assistant);
  const camera = get(CameraService);
  const services: CardScannerServices = {
    camera,
    detector: get(AndroidDocumentDetector),
    permissions: get(DevicePermissions),
    permissionRecord: get(PermissionRequestRecord),
    userAgent: assistant.userAgent,
    synthesizers: get(DeviceSpeechSynthesizerManager),
    usage: subPageUsage(get(featureUsageKey)),
    connectivity,
    scan: {
      camera,
      detection: get(DocumentDetectionService),
      reader: get(PaddleOcrPlugin),
      images: get(ImageWork),
      motion: get(MotionManager),
      sounds: get(SoundPlayer),
      vibration: get(VibrateService),
      files,
      photos: get(AppFileRepository),
      album: get(ImageSaverService),
      interpretation: new ImageInterpretationService(get(StreamedAnswers), connectivity, files),
      conversation: {
        addHumanMessage: (message) => assistant.addHumanMessage(message, reader),
        sendAgentMessage: (message, shown) => assistant.sendAgentMessage(message, reader, { shown }),
        endReply: (message) => assistant.endReply(message),
        sessionId: () => assistant.sessionId(),
      },
    },
  };
  return ({ tab }) => <CardScannerScreen tab={tab} services={services} />;
};
