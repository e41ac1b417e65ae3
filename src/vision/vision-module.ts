import type { FeatureModule } from "../ui/modules/feature-module.ts";
import { albumImageRecognitionRoute } from "./album/album-image-recognition-route.ts";
import { documentTextListRoute, textListRoute } from "./lists/text-list-route.ts";

export const visionModule: FeatureModule = {
  name: "vision",
  tab: "recognition",
  routes: [albumImageRecognitionRoute, documentTextListRoute, textListRoute],
  agents: ["LookoutAgent", "ExploreAgent", "ReaderAgent"],
  destinations: [
    { path: "recognition" },
    {
      path: "recognition/imageRecognition",
      intentAlias: "capture_photo",
      actions: { capture: { params: { question: { required: false } } }, album: { params: {} } },
      label: "拍照识别",
      shakeAction: "openPhotoRecognition",
    },
    {
      path: "recognition/autoExplore",
      intentAlias: "auto_explore",
      label: "自动探索",
      shakeAction: "openAutoExplore",
    },
    {
      path: "recognition/explore",
      intentAlias: "manual_explore",
      label: "手动探索",
      shakeAction: "openManualExplore",
    },
    {
      path: "recognition/document",
      intentAlias: "scan_document",
      label: "扫描文档",
      shakeAction: "openDocumentScan",
    },
    { path: "recognition/text", intentAlias: "scan_text", label: "实时文字", shakeAction: "openRealtimeText" },
    {
      path: "recognition/cardScanner",
      intentAlias: "scan_card",
      label: "卡证拍照",
      shakeAction: "openCardScanner",
    },
    { path: "recognition/trafficLightDetection", intentAlias: "traffic_light_detection", label: "人行红绿灯" },
  ],
  load: () => import("./open-vision.tsx"),
};
