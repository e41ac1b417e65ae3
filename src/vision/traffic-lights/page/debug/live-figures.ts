import type { PipelineFrameResult } from "../../traffic-light-pipeline.ts";
import type { TrafficLightDetState } from "../traffic-light-det-state.ts";

const rate = (perSecond: number) => (perSecond > 0 ? perSecond.toFixed(1) : "-");

/** What was seen last, before the first frame nothing. */
export type LiveFigures = Pick<
  PipelineFrameResult,
  "lights" | "processingMs" | "cameraFps" | "processingFps" | "debugLines"
> & { readonly mode: string };

export const figuresBefore = (nativeMode: boolean): LiveFigures => ({
  lights: [],
  processingMs: 0,
  cameraFps: 0,
  processingFps: 0,
  debugLines: [],
  mode: nativeMode ? "native-warming" : "warming",
});

function exposureText({ exposureMode, effectiveExposureMode }: TrafficLightDetState) {
  const isNight = (exposureMode === "auto" ? effectiveExposureMode : exposureMode) === "night";
  return `${exposureMode === "auto" ? "自动定档" : "当前模式"}·${isNight ? "夜晚" : "白天"}`;
}

export function statusLine(state: TrafficLightDetState, figures: LiveFigures, debugEnabled: boolean) {
  const { lights, processingMs, cameraFps, processingFps, mode } = figures;
  const speed = processingMs < 1 ? "-" : (1000 / processingMs).toFixed(1);
  const found = `${lights.length}个  ${exposureText(state)}`;
  if (!debugEnabled) return `${speed} FPS  ${processingMs}ms  ${found}`;
  const rates = `输入 ${rate(cameraFps)}  结果 ${rate(processingFps)}  推理 ${speed}  ${processingMs}ms`;
  const n = mode === "warming" ? 2 : 1;
  return `${rates}  N=${n}  ${state.nativeMode ? "原生" : "处理链"}  ${mode}  ${found}`;
}

export const timingLines = ({ debugLines, mode, processingMs, lights }: LiveFigures) =>
  debugLines.length > 0 ? debugLines.slice(0, 5) : [`${mode}  ${processingMs}ms  det=${lights.length}`];
