import { debugRoute } from "../../account/settings/debug/debug-route.ts";
import type { ServiceRegistry } from "../../core/service-registry.ts";
import { NavigationTtsHelper } from "../../navigation/cues/navigation-tts-helper.ts";
import { NavigationVibrationHelper } from "../../navigation/cues/navigation-vibration-helper.ts";
import type { Platform } from "../../platform/platform.ts";
import type { DeskTools, DocumentTools, SpeechTools } from "../../platform/simulated/desk-tools.ts";
import { AmapNativeService } from "../../positioning/amap-native-service.ts";
import { directionText } from "../../positioning/compass-name.ts";
import { CompassService } from "../../positioning/compass-service.ts";
import { LocationProvider } from "../../positioning/location-provider.ts";
import type { DeviceSpeechSynthesizer } from "../../speech/output/device-speech-synthesizer.ts";
import { DeviceSpeechSynthesizerManager } from "../../speech/output/device-speech-synthesizer-manager.ts";
import {
  channelBehaviors,
  priorityRanks,
  speechUtterance,
  type ChannelBehavior,
  type TtsPriority,
} from "../../speech/output/speech-utterance.ts";
import { soundEvents, SoundPlayer, type SoundEvent } from "../../speech/sounds/sound-player.ts";
import { SystemSound } from "../../speech/sounds/system-sound.ts";
import { VibrateService } from "../../speech/sounds/vibrate-service.ts";
import { PageStack } from "../../ui/pages/page-stack.ts";
import { CameraService } from "../../vision/camera/camera-service.ts";
import { AndroidDocumentDetector } from "../../vision/documents/android-document-detector.ts";
import { DocumentDetectionService, usualDetection } from "../../vision/documents/document-detection-service.ts";
import {
  cardPosture,
  documentPosture,
  DocumentPostureDetector,
} from "../../vision/documents/document-posture-detector.ts";
import { quadOf } from "../../vision/documents/document-quad.ts";
import { guidanceCues } from "./guidance-cues.ts";
import { tellsOfRoute } from "./tells-of-route.ts";

const soundNames: Readonly<Record<SoundEvent, string>> = {
  loading: "正在加载",
  micOn: "麦克风打开",
  micOff: "麦克风关闭",
  shot: "快门",
  bingo: "找到了",
  redLight: "红灯",
  greenLight: "绿灯",
  elevator: "电梯",
};

/** What the desk's controls can ask of the app. Services are built when they are first used, as for the app itself. */
export function createDeskTools(registry: ServiceRegistry, platform: Platform): DeskTools {
  return {
    openDebugPage: () => void registry.resolve(PageStack).open(debugRoute),
    speech: speechTools(registry),
    position: () => describePosition(registry),
    guidance: guidanceTools(registry),
    tellsOfWay: async (origin, destination) => {
      const request = { origin, destination, destinationName: "这里" };
      const [route] = await registry.resolve(AmapNativeService).calculateWalkingRoutes(request);
      return route ? tellsOfRoute(route) : [];
    },
    openDocuments: (isCard) => openDocuments(registry, platform, isCard),
  };
}

function guidanceTools(registry: ServiceRegistry) {
  let voice: NavigationTtsHelper | undefined;
  let vibration: NavigationVibrationHelper | undefined;
  return guidanceCues(
    () => (voice ??= new NavigationTtsHelper(registry.resolve(DeviceSpeechSynthesizerManager).createSynthesizer())),
    () => (vibration ??= new NavigationVibrationHelper(registry.resolve(VibrateService))),
  );
}

function describePosition(registry: ServiceRegistry) {
  // The desk asks from the phone's first moment on, and may be quicker than the app.
  if (!registry.has(LocationProvider)) return "应用正在启动";
  const provider = registry.resolve(LocationProvider);
  const compass = registry.resolve(CompassService);
  const { lastLocation: last, trouble } = provider;
  const runs = (isRunning: boolean) => (isRunning ? "开" : "关");
  const age = last && Math.round((Date.now() - last.timestamp) / 1000);
  const accuracy = last && `误差${Math.round(last.accuracy)}米，${age}秒前`;
  return [
    last ? `${last.lat.toFixed(5)}, ${last.lng.toFixed(5)}，${accuracy}` : "位置未知",
    last?.address ?? "没有地址",
    compass.heading === undefined ? "朝向未知" : directionText(compass.heading, true),
    `定位${runs(provider.isLocating)}${trouble ? `（${trouble.code}）` : ""}，指南针${runs(compass.isRunning)}`,
  ].join("\n");
}

/** With a detector of its own: the app's is switched off with its pages. */
function openDocuments(registry: ServiceRegistry, platform: Platform, isCard: boolean): DocumentTools {
  const { files, cameras, channels } = platform;
  const detector = new AndroidDocumentDetector(files, cameras.frames);
  const posture = new DocumentPostureDetector(isCard ? cardPosture : documentPosture);
  detector.enable();
  return {
    state: () => {
      if (!detector.isAvailable) return { corners: [], hint: "正在准备" };
      const [found] = detector.detectCameraFrame();
      if (!found) return { corners: [], hint: "没有看见纸。手机的相机开着吗？" };
      const { corners, pictureRatio } = found;
      return { corners, hint: posture.checkPosture(quadOf(corners, pictureRatio)).message };
    },
    takePage: async () => {
      const options = { maxWidth: 2560, maxHeight: 1440, supersampling: true, cropToPreviewAspectRatio: true };
      const photo = await registry.resolve(CameraService).takePicture(options);
      if (photo === undefined) return undefined;
      const page = `${files.temporaryDirectory}/desk-page.jpg`;
      const detection = new DocumentDetectionService(detector, channels);
      try {
        const [quad] = await detection.detectFromFile(photo, { ...usualDetection, minAreaThreshold: 0.05 });
        const isCut = quad && (await detection.cropDocument(photo, page, quad, isCard ? 0.1 : 0));
        return isCut ? new Blob([await files.read(page)], { type: "image/jpeg" }) : undefined;
      } finally {
        await Promise.all([photo, page].map((path) => files.delete(path)));
      }
    },
    close: () => detector.disable(),
  };
}

function speechTools(registry: ServiceRegistry): SpeechTools {
  let synthesizer: DeviceSpeechSynthesizer | undefined;
  const speaker = () => (synthesizer ??= registry.resolve(DeviceSpeechSynthesizerManager).createSynthesizer());
  const systemSound = () => registry.resolve(SystemSound);
  const vibration = () => registry.resolve(VibrateService);
  return {
    priorities: Object.keys(priorityRanks),
    channelBehaviors,
    say: ({ text, priority, channel, channelBehavior }) =>
      new Promise((resolve) =>
        speaker().enqueuePlayItem(
          speechUtterance(text, {
            priority: priority as TtsPriority,
            channelBehavior: channelBehavior as ChannelBehavior,
            ...(channel && { channel }),
          }),
          resolve,
        ),
      ),
    stopAll: () => void speaker().stopAll(),
    cues: [
      ...soundEvents.map((event) => ({
        name: soundNames[event],
        start: () => {
          const sounds = registry.resolve(SoundPlayer);
          const id = sounds.playSound(event);
          return () => void sounds.stopSound(id);
        },
      })),
      { name: "开始录音", start: () => void systemSound().playMicOn(false) },
      { name: "结束录音", start: () => void systemSound().playMicOff() },
      { name: "说完了", start: () => void systemSound().playVadSpeechEnd() },
      { name: "轻震", start: () => void vibration().lightImpactFeedback() },
      { name: "中震", start: () => void vibration().mediumImpactFeedback() },
      { name: "重震", start: () => void vibration().heavyImpactFeedback() },
      { name: "震动一秒", start: () => void vibration().continuousVibration(1000) },
      { name: "工作中的震动", start: () => void vibration().workingFeedback() },
    ],
  };
}
