import type { ReactNode } from "react";
import { translateKey } from "../../../core/language/translations.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { useCamera } from "../../camera/preview/use-camera.ts";
import { flashText, lensText, type RecognitionBloc, type RecognitionState } from "../recognition-bloc.ts";
import { findTypeInfo } from "../../modes/recognition-type.ts";
import { ImageButton } from "./image-button.tsx";
import { LightButton } from "./light-button.tsx";
import styles from "./recognition-toolbar.module.css";

type RecognitionToolbarProps = {
  bloc: RecognitionBloc;
  state: RecognitionState;
  camera: CameraService;
  /** The list of modes. */
  children: ReactNode;
  onHelp: () => void;
};

/** What all pages of the recognition tab have above them. Each button's name says how things stand. */
export function RecognitionToolbar({ bloc, state, camera, children, onHelp }: RecognitionToolbarProps) {
  useCamera(camera);
  const { type, isSwitchingCamera } = state;
  // What the user has chosen for the back may be more than the front has.
  const flashMode = camera.lensDirection === "front" ? camera.appliedFlashMode : state.flashMode;
  const { showLightButton, camera: requirement } = findTypeInfo(type);
  return (
    <header className={styles["toolbar"]}>
      {children}
      <div className={styles["buttons"]}>
        {showLightButton && <LightButton camera={camera} isVisible={state.isVisible} bloc={bloc} />}
        {requirement.showFlash && (
          <ImageButton
            label={flashText(flashMode)}
            image={flashMode === "off" ? "flash_off" : "flash_on"}
            onPress={() => bloc.add({ type: "ToggleFlash" })}
          />
        )}
        {requirement.allowCameraSwitch && (
          <ImageButton
            label={lensText(isSwitchingCamera ? state.lensDirection : camera.lensDirection)}
            image="camera_switch"
            isDisabled={!camera.hasFrontAndBackCamera}
            onPress={() => bloc.add({ type: "SwitchCamera" })}
          />
        )}
        <ImageButton label={translateKey("A00150")} image="help_icon" onPress={onHelp} />
      </div>
    </header>
  );
}
