import { useMemo } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { CameraPermissionGate } from "../../ui/permissions/camera-permission-gate.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { useCameraPicture } from "../camera/preview/use-camera-picture.ts";
import { outlineOfQuad } from "../documents/document-quad.ts";
import { ScanViewfinder } from "./scan-viewfinder.tsx";
import { ScannerBloc, type ScannerServices } from "./scanner-bloc.ts";
import type { ScannerKind } from "./scanner-kind.ts";

type ScannerScreenProps = TabPageProps & { kind: ScannerKind; services: ScannerServices };

/** The whole picture is one button, which begins and ends the reading of what lies under the camera. */
export function ScannerScreen({ tab, kind, services }: ScannerScreenProps) {
  const { pages, announcer } = useUi();
  const { camera } = services;
  const bloc = useBloc(() => new ScannerBloc(kind, services, { tab, pages, announcer }));
  const { type, isVisible, blocks, status } = useBlocState(bloc);
  useTabPage(tab, {});
  const picture = useCameraPicture(camera, isVisible);
  const outlines = useMemo(() => blocks.map(outlineOfQuad), [blocks]);

  if (!camera.isCameraReady) return <CameraPermissionGate action={kind.action} />;
  const isBusy = kind.holdsUser && type === "RecognitionInProgress";
  return (
    <ScanViewfinder
      camera={camera}
      picture={picture}
      label={translateKey(type === "Idle" ? "A00198" : "A00199")}
      onPress={() => bloc.add({ type: "Tapped" })}
      isBusy={isBusy}
      hasHint={type === "Idle" || (kind.holdsUser && !isBusy)}
      outlines={isBusy ? [] : outlines}
      status={status}
    />
  );
}
