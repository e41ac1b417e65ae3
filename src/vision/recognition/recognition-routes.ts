import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { AppRouteDefinition, AppRouteRegistry } from "../../core/routes/app-route-registry.ts";

/** The ways into what the recognition tab holds. */
const recognitionRoutes: readonly AppRouteDefinition[] = [
  {
    path: "recognition/imageRecognition",
    intentAlias: "capture_photo",
    actions: { capture: { params: { question: { required: false } } }, album: { params: {} } },
    label: "拍照识别",
  },
  { path: "recognition/autoExplore", intentAlias: "auto_explore", label: "自动探索" },
  { path: "recognition/explore", intentAlias: "manual_explore", label: "手动探索" },
  { path: "recognition/document", intentAlias: "scan_document", label: "扫描文档" },
  { path: "recognition/text", intentAlias: "scan_text", label: "实时文字" },
  { path: "recognition/cardScanner", intentAlias: "scan_card", label: "卡证拍照" },
  { path: "recognition/trafficLightDetection", intentAlias: "traffic_light_detection", label: "人行红绿灯" },
];

/** The main screen runs it once, when it has been drawn for the first time. */
export function registerRecognitionRoutes(registry: AppRouteRegistry) {
  try {
    for (const route of recognitionRoutes) registry.register(route);
  } catch (error) {
    print(() => `RecognitionScreen: 路由注册失败: ${printed(error)}`);
  }
}
