import { useEffect, useState } from "react";
import { Group, ToggleButton } from "react-aria-components";
import { printed } from "../../core/printed-form.ts";
import { print } from "../../core/print.ts";
import { translateKey } from "../../core/translations.ts";
import { usePageVisibility } from "../../ui/behaviours/use-page-visibility.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import { PillButton } from "../../ui/pieces/pill-button.tsx";
import { PushButton } from "../../ui/pieces/push-button.tsx";
import styles from "./camera-page.module.css";
import type { CameraService } from "./camera-service.ts";
import { zoomPresetTable } from "./controls/zoom-preset.ts";
import type { Painter } from "./painters/painter.ts";
import { Painting } from "./painters/painting.tsx";
import { AdvancedCameraPreview } from "./preview/advanced-camera-preview.tsx";
import { useCamera } from "./preview/use-camera.ts";

type CameraPageProps = {
  camera: CameraService;
  /** False while the page is there but hidden, as behind another tab. */
  isVisible: boolean;
  /** What is painted over the live picture. */
  overlay?: Painter | undefined;
};

/** The live picture, with whatever the camera can do. The camera runs only while the page is seen. */
export function CameraPage({ camera, isVisible, overlay }: CameraPageProps) {
  useCamera(camera);
  const { announcer, platform } = useUi();
  const [isCovered, setCovered] = useState(false);
  usePageVisibility({
    didPushNext: () => setCovered(true),
    didPopNext: () => setCovered(false),
    // At once, not when it has slid away: the page below may want the camera.
    didPop: () => setCovered(true),
  });
  const { state, retry } = useRunningCamera(camera, isVisible && !isCovered);
  const photo = usePhoto(camera);

  if (state === "refused") return <PermissionPrompt permission="相机" action="拍摄" />;
  if (state === "failed" && !camera.isCameraReady) {
    return (
      <div className={styles["controls"]}>
        <p role="alert">相机打不开</p>
        <PushButton onPress={retry}>重试</PushButton>
      </div>
    );
  }

  const lensLabel = translateKey(camera.lensDirection === "front" ? "A00025" : "A00024");
  const changeLens = async () => {
    const target = camera.lensDirection === "front" ? "back" : "front";
    const cameras = await camera.getAvailableCameras();
    const found = cameras.find(({ lensDirection }) => lensDirection === target);
    if (found) await camera.switchLens(found);
    announcer.announce(translateKey(camera.lensDirection === "front" ? "A00025" : "A00024"));
  };
  const setTorch = async (isOn: boolean) => {
    const isSet = await attempt("设置闪光灯", () => camera.setFlashMode(isOn ? "torch" : "off"));
    announcer.announce(isSet ? translateKey(isOn ? "A00035" : "A00023") : "闪光灯用不了");
  };
  const takePhoto = async () => {
    const isTaken = await attempt("拍照", photo.take);
    announcer.announce(isTaken ? "已拍照" : translateKey("A00126"));
  };

  return (
    <section aria-label="相机">
      <div className={styles["picture"]}>
        <AdvancedCameraPreview camera={camera} />
        {overlay && <Painting painter={overlay} />}
        {photo.url && <img className={styles["photo"]} src={photo.url} alt="刚拍的照片" />}
      </div>
      {camera.isCameraReady && (
        <div className={styles["controls"]}>
          {camera.zoomPresets.length > 1 && (
            <Group aria-label="变焦" className={styles["row"]!}>
              {camera.zoomPresets.map((preset) => (
                <PillButton
                  key={preset}
                  label={`${zoomPresetTable[preset].label}倍`}
                  selected={preset === camera.currentPreset}
                  onPress={() => void attempt("变焦", () => camera.setZoomLevel(camera.zoomForPreset(preset)))}
                />
              ))}
            </Group>
          )}
          <div className={styles["row"]}>
            {camera.hasFrontAndBackCamera && (
              <PushButton aria-label={lensLabel} onPress={() => void changeLens()}>
                <img src={platform.assets.url("assets/image/camera_switch.png")} alt="" />
              </PushButton>
            )}
            <PushButton look="primary" onPress={() => void takePhoto()}>
              拍照
            </PushButton>
            {camera.hasTorch && (
              <ToggleButton
                className={styles["torch"]!}
                aria-label="闪光灯"
                isSelected={camera.appliedFlashMode === "torch"}
                onChange={(isOn) => void setTorch(isOn)}
              >
                <img
                  src={platform.assets.url(
                    `assets/image/flash_${camera.appliedFlashMode === "torch" ? "on" : "off"}.png`,
                  )}
                  alt=""
                />
              </ToggleButton>
            )}
          </div>
        </div>
      )}
    </section>
  );
}

/** Runs the camera while the page is seen. */
function useRunningCamera(camera: CameraService, isSeen: boolean) {
  const { permissions } = useUi().platform;
  const [state, setState] = useState<"open" | "refused" | "failed">("open");
  const [tries, setTries] = useState(0);
  useEffect(() => {
    if (!isSeen) return;
    let isLeft = false;
    void attempt("打开相机", async () => {
      const isGranted = (await permissions.request("camera")) === "granted";
      if (isLeft) return;
      if (!isGranted) return setState("refused");
      const isOpen = await attempt("打开相机", () =>
        camera.isPaused ? camera.resumeCamera() : camera.initializeCamera(),
      );
      if (!isLeft) setState(isOpen ? "open" : "failed");
    });
    return () => {
      isLeft = true;
      void camera.pauseCamera();
    };
  }, [camera, permissions, isSeen, tries]);
  return { state, retry: () => setTries(tries + 1) };
}

/** The latest photo. Its file goes when another one is taken or the page is left. */
function usePhoto(camera: CameraService) {
  const { files } = useUi().platform;
  const [photo, setPhoto] = useState<{ path: string; url: string }>();
  useEffect(() => {
    if (!photo) return;
    return () => {
      URL.revokeObjectURL(photo.url);
      void files.delete(photo.path);
    };
  }, [photo, files]);
  const take = async () => {
    const path = await camera.takePicture();
    if (path === undefined) throw new Error("相机正忙");
    setPhoto({ path, url: URL.createObjectURL(await files.blob(path)) });
  };
  return { url: photo?.url, take };
}

async function attempt(what: string, run: () => Promise<void>) {
  try {
    await run();
    return true;
  } catch (error) {
    print(() => `CameraPage: ${what}失败: ${printed(error)}`);
    return false;
  }
}
