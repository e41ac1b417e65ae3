import { CameraPermissionGate } from "../../../ui/permissions/camera-permission-gate.tsx";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";
import { translateKey } from "../../../core/language/translations.ts";
import { useBack } from "../../../ui/behaviours/use-back.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { TabPageProps } from "../../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../../ui/tabs/use-tab-page.ts";
import { AdvancedCameraPreview } from "../../camera/preview/advanced-camera-preview.tsx";
import { useCameraPicture } from "../../camera/preview/use-camera-picture.ts";
import type { PhotoServices } from "../photo-services.ts";
import { FollowUpPanel } from "./follow-up-panel.tsx";
import { ImageRecognitionBloc } from "./image-recognition-bloc.ts";
import styles from "./image-recognition-screen.module.css";
import type { AskingPhase } from "../../asking/asking-state.ts";
import { AskingButton } from "../../asking/asking-button.tsx";
import { PictureHint } from "./picture-hint.tsx";
import { VolumeBars } from "../../asking/volume-bars.tsx";
import overPicture from "../../camera/preview/picture-button.module.css";
import { TurningRing } from "../../../ui/pieces/turning-ring.tsx";

/** Back ends them, as it ends the wait for the first word. */
const waiting: readonly AskingPhase["type"][] = ["Capturing", "Recording", "Recognizing", "Interpreting"];

/** The whole picture is one button: a tap tells what is on it, holding it takes a question along. */
export function ImageRecognitionScreen({ tab, services }: TabPageProps & { services: PhotoServices }) {
  const { pages, announcer, platform } = useUi();
  const { camera } = services;
  const bloc = useBloc(() => new ImageRecognitionBloc(services, { tab, pages, announcer, platform }));
  const state = useBlocState(bloc);
  useTabPage(tab, {
    openRoute: ({ actionId, params }) => {
      if (actionId !== "capture") return print(() => `RecognitionScreen: 未知动作: ${actionId}`);
      print("RecognitionScreen: 执行自动拍照动作");
      print(() => `ImageRecognitionScreen: onAutoCapture, question: ${printed(params["question"])}`);
      bloc.add({ type: "AutoCaptureRequested", question: params["question"] });
    },
  });
  const { canFollowUp } = state;
  const viewfinder = useCameraPicture(camera, state.isPageVisible, canFollowUp);
  const isWaiting = waiting.includes(state.type);
  useBack(isWaiting && state.isPageVisible ? () => bloc.add({ type: "BackPressed" }) : undefined);

  if (!camera.isCameraReady) return <CameraPermissionGate action="拍摄" />;
  const isRecording = state.type === "Recording";
  const isBusy = state.type === "Recognizing" || state.type === "Interpreting";
  const hasHint = state.type === "Idle" || (canFollowUp && !isRecording && !isBusy);
  return (
    <div className={styles["screen"]}>
      <div className={styles["viewfinder"]}>
        <AdvancedCameraPreview camera={camera} />
        {hasHint && <PictureHint textKey="A00183" />}
        {isRecording && <VolumeBars />}
        <AskingButton ref={viewfinder} bloc={bloc} label={translateKey("A00027")} />
      </div>
      {canFollowUp && <FollowUpPanel bloc={bloc} state={state} />}
      {isBusy && (
        <div className={overPicture["busy"]}>
          <TurningRing />
        </div>
      )}
    </div>
  );
}
