import { printed } from "../../core/printed-form.ts";

export type CameraEvent = {
  readonly type: "CameraPauseEvent" | "CameraResumeEvent" | "CameraSwitchStartEvent" | "CameraSwitchCompleteEvent";
  readonly timestamp: Date;
};

export function printCameraEvent({ type, timestamp }: CameraEvent) {
  const lastFrame = type === "CameraSwitchStartEvent" ? "lastFrameData: 0 bytes, " : "";
  return `${type}{${lastFrame}timestamp: ${printed(timestamp)}}`;
}
