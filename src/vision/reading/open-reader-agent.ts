import { Assistant } from "../../agents/assistant.ts";
import { AppFileRepository } from "../../conversations/photos/app-file-repository.ts";
import { AppInFront } from "../../core/app-in-front.ts";
import { CloudQuestions } from "../../core/cloud/cloud-questions.ts";
import type { GetService } from "../../core/service-registry.ts";
import type { Platform } from "../../platform/platform.ts";
import { MotionManager } from "../../positioning/motion-manager.ts";
import { DeviceSpeechSynthesizerManager } from "../../speech/output/device-speech-synthesizer-manager.ts";
import { SoundPlayer } from "../../speech/sounds/sound-player.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { CameraService } from "../camera/camera-service.ts";
import { AndroidDocumentDetector } from "../documents/android-document-detector.ts";
import { DocumentDetectionService } from "../documents/document-detection-service.ts";
import { ImageSelector } from "../images/image-selector.ts";
import { LiveTextReader } from "../text/live-text-reader.ts";
import { PaddleOcrPlugin } from "../text/paddle-ocr-plugin.ts";
import { DocumentOcr } from "./document-ocr.ts";
import { ReaderAgent } from "./reader-agent.ts";

export function openReaderAgent(get: GetService, { files, cameras: { frames }, connectivity }: Platform) {
  const camera = get(CameraService);
  const motion = get(MotionManager);
  const sounds = get(SoundPlayer);
  const speech = get(DeviceSpeechSynthesizerManager);
  return new ReaderAgent({
    assistant: get(Assistant),
    camera,
    app: get(AppInFront),
    connectivity,
    text: {
      reader: new LiveTextReader(get(PaddleOcrPlugin), frames),
      selector: new ImageSelector(motion, frames),
      motion,
      voice: speech.createSynthesizer(),
      sounds,
    },
    documents: {
      detection: get(DocumentDetectionService),
      camera,
      motion,
      voice: speech.createSynthesizer(),
      sounds,
      vibration: get(VibrateService),
      files,
      photos: get(AppFileRepository),
    },
    documentFinder: get(AndroidDocumentDetector),
    ocr: new DocumentOcr(get(CloudQuestions), files),
  });
}
