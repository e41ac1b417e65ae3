import { useEffect, useRef } from "react";
import { useScreenReader } from "../../../ui/behaviours/use-screen-reader.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { lightText } from "../light-text.ts";
import type { RecognitionBloc } from "../recognition-bloc.ts";
import { ImageButton } from "./image-button.tsx";

const refreshInterval = 1000;
const focusInterval = 800;

type LightButtonProps = { camera: CameraService; isVisible: boolean; bloc: RecognitionBloc };

/** Says how light it is before the camera: by its name, which stays true while a screen reader is on, and when pressed. */
export function LightButton({ camera, isVisible, bloc }: LightButtonProps) {
  const { announcer } = useUi();
  const isReaderOn = useScreenReader();
  const lastFocus = useRef(-Infinity);
  const refresh = () => {
    if (camera.isCameraReady) void camera.getExposureInfo();
  };
  useEffect(() => {
    if (!isReaderOn || !isVisible) return;
    refresh();
    const timer = setInterval(refresh, refreshInterval);
    return () => clearInterval(timer);
  }, [isReaderOn, isVisible, camera]);

  const focused = () => {
    const now = performance.now();
    if (now - lastFocus.current < focusInterval) return;
    lastFocus.current = now;
    refresh();
  };
  const text = lightText(camera);
  return (
    <ImageButton
      label={text}
      image="reminder_icon"
      onPress={() => (isReaderOn ? announcer.announce(text) : bloc.add({ type: "SpeakLightLevel" }))}
      onFocus={focused}
    />
  );
}
