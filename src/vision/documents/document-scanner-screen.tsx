/*
 * Shows the camera picture with outlines of the sheets found in it, while a bloc runs the search.
 * A tap goes to the bloc as an event, and the state that comes back sets the label, the busy sign,
 * the outlines and the status. The list page is opened by a callback given to the scanner kind, so
 * rendering takes no part in it.
 */
import { useMemo } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { CameraPermissionGate } from "../../ui/permissions/camera-permission-gate.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { useCamera } from "../camera/preview/use-camera.ts";
import { useLateCameraNotice } from "../camera/preview/use-late-camera-notice.ts";
import { documentTextListRoute } from "../lists/text-list-route.ts";
import { ScanViewfinder } from "../reading/scan-viewfinder.tsx";
import { ScannerBloc, type ScannerServices } from "../reading/scanner-bloc.ts";
import { documentScanner } from "../reading/scanner-kind.ts";
import type { AndroidDocumentDetector } from "./android-document-detector.ts";
import { outlineOfQuad } from "./document-quad.ts";

type DocumentScannerScreenProps = TabPageProps & {
  services: ScannerServices & { readonly detector: AndroidDocumentDetector };
};

/** The whole picture is one button, which begins and ends the search for a sheet. What was read opens as a list. */
export function DocumentScannerScreen({ tab, services }: DocumentScannerScreenProps) {
  const { pages, platform } = useUi();
  const { camera, detector } = services;
  useCamera(camera);
  const bloc = useBloc(() => {
    const openReadingPage = (lines: readonly string[], imagePath: string) =>
      pages.open(documentTextListRoute, { lines, imagePath, title: translateKey("A00049") });
    const kind = documentScanner(detector, openReadingPage);
    return new ScannerBloc(kind, services, { tab, pages, screenReader: platform.screenReader });
  });
  const { type, isVisible, blocks, status } = useBlocState(bloc);
  useTabPage(tab, {});
  useLateCameraNotice(isVisible && !camera.isCameraReady);
  // Outside the Scanning state the list is empty, whatever the blocks hold. The memo keeps the
  // same array until type or blocks change, so a render for a new status alone hands on an
  // unchanged prop.
  const outlines = useMemo(() => (type === "Scanning" ? blocks.map(outlineOfQuad) : []), [type, blocks]);

  // This return has to stay below the hooks: React needs the same ones in the same order at each
  // render, and the camera may become ready between two renders.
  if (!camera.isCameraReady) return <CameraPermissionGate action="扫描文档" />;
  return (
    <ScanViewfinder
      camera={camera}
      label={translateKey(type === "Idle" ? "A00198" : "A00199")}
      onPress={() => bloc.add({ type: "Tapped" })}
      isBusy={type === "RecognitionInProgress"}
      outlines={outlines}
      status={status}
    />
  );
}
