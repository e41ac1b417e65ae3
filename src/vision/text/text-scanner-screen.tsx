import { useMemo } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { CameraPermissionGate } from "../../ui/permissions/camera-permission-gate.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { useCamera } from "../camera/preview/use-camera.ts";
import { useLateCameraNotice } from "../camera/preview/use-late-camera-notice.ts";
import { outlineOfQuad } from "../documents/document-quad.ts";
import { ScanViewfinder } from "../reading/scan-viewfinder.tsx";
import { ScannerBloc, type ScannerServices } from "../reading/scanner-bloc.ts";
import { textScanner } from "../reading/scanner-kind.ts";

/** The whole picture is one button, which begins and ends the reading of what lies under the camera. */
export function TextScannerScreen({ tab, services }: TabPageProps & { services: ScannerServices }) {
  const { pages, platform } = useUi();
  const { camera } = services;
  useCamera(camera);
  const bloc = useBloc(
    () => new ScannerBloc(textScanner, services, { tab, pages, screenReader: platform.screenReader }),
  );
  const { type, isVisible, blocks, status } = useBlocState(bloc);
  useTabPage(tab, {});
  useLateCameraNotice(isVisible && !camera.isCameraReady);
  const outlines = useMemo(() => blocks.map(outlineOfQuad), [blocks]);

  if (!camera.isCameraReady) return <CameraPermissionGate action="拍摄" />;
  return (
    <ScanViewfinder
      camera={camera}
      label={translateKey(type === "Idle" ? "A00198" : "A00199")}
      onPress={() => bloc.add({ type: "Tapped" })}
      isBusy={false}
      outlines={outlines}
      status={status}
    />
  );
}
