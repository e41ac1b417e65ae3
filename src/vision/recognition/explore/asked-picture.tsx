import { translateKey, type TextKey } from "../../../core/language/translations.ts";
import { useBack } from "../../../ui/behaviours/use-back.ts";
import { useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import { CameraPermissionGate } from "../../../ui/permissions/camera-permission-gate.tsx";
import type { CameraService } from "../../camera/camera-service.ts";
import { AdvancedCameraPreview } from "../../camera/preview/advanced-camera-preview.tsx";
import { useCameraPicture } from "../../camera/preview/use-camera-picture.ts";
import { PictureHint } from "../image/picture-hint.tsx";
import { VolumeBars } from "../../asking/volume-bars.tsx";
import type { AskingBloc } from "../../asking/asking-bloc.ts";
import { AskingButton } from "../../asking/asking-button.tsx";
import styles from "./asked-picture.module.css";
import type { AskingPhase, AskingState } from "../../asking/asking-state.ts";
import { TurningRing } from "../../../ui/pieces/turning-ring.tsx";

type AskedPictureProps = {
  bloc: AskingBloc;
  camera: CameraService;
  /** What the picture is called … */
  labelKey: (state: AskingState) => TextKey;
  /** … and what is written on it while nothing happens. */
  hintKey: (state: AskingState) => TextKey;
};

const holdDelay = 200;
const atWork: readonly AskingPhase["type"][] = ["Capturing", "Interpreting", "Exploring"];
const waiting: readonly AskingPhase["type"][] = ["Recognizing", "Stopping"];

/** The whole picture is one button: it is held to ask, and tapped for what the page does with the question. */
export function AskedPicture({ bloc, camera, labelKey, hintKey }: AskedPictureProps) {
  const { platform } = useUi();
  const state = useBlocState(bloc);
  const picture = useCameraPicture(camera, state.isPageVisible);
  const canGoBack = state.isPageVisible && [...atWork, ...waiting].includes(state.type);
  useBack(canGoBack ? () => bloc.add({ type: "BackPressed" }) : undefined);

  if (!camera.isCameraReady) return <CameraPermissionGate action="拍摄" />;
  return (
    <div className={styles["picture"]}>
      <AdvancedCameraPreview camera={camera} />
      {state.type === "Idle" && <PictureHint textKey={hintKey(state)} />}
      {state.type === "Recording" && <VolumeBars />}
      <div className={styles["over"]} aria-hidden="true">
        {atWork.includes(state.type) && <img src={platform.assets.url("assets/image/logo_loading.gif")} alt="" />}
        {waiting.includes(state.type) && <TurningRing />}
      </div>
      <AskingButton ref={picture} bloc={bloc} label={translateKey(labelKey(state))} holdDelay={holdDelay} />
    </div>
  );
}
