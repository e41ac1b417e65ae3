import { useMemo } from "react";
import { translateKey } from "../../core/language/translations.ts";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { CameraPermissionGate } from "../../ui/permissions/camera-permission-gate.tsx";
import { PermissionPrompt } from "../../ui/pieces/permission-prompt.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { useCameraPicture } from "../camera/preview/use-camera-picture.ts";
import { outlineOfQuad } from "../documents/document-quad.ts";
import { ScanViewfinder } from "../reading/scan-viewfinder.tsx";
import { CardScannerBloc, neededPermissions, type CardScannerServices } from "./card-scanner-bloc.ts";

const action = "识别卡证";

/** The whole picture is one button, which begins and ends the search for a card. */
export function CardScannerScreen({ tab, services }: TabPageProps & { services: CardScannerServices }) {
  const { pages, announcer } = useUi();
  const { camera } = services;
  const bloc = useBloc(() => new CardScannerBloc(services, { tab, pages, announcer }));
  const state = useBlocState(bloc);
  useTabPage(tab, {});
  const { type, isVisible, blocks, status } = state;
  const picture = useCameraPicture(camera, isVisible && type !== "PermissionRequired");
  const outlines = useMemo(() => (type === "Scanning" ? blocks.map(outlineOfQuad) : []), [type, blocks]);

  if (state.type === "PermissionRequired") return <MissingPermissions names={state.missing} />;
  if (!camera.isCameraReady) return <CameraPermissionGate action={action} />;
  return (
    <ScanViewfinder
      camera={camera}
      picture={picture}
      label={translateKey(type === "Idle" ? "A00198" : "A00199")}
      onPress={() => bloc.add({ type: "ToggleScan" })}
      isBusy={type === "Processing"}
      hasHint={type !== "Processing"}
      outlines={outlines}
      status={status}
    />
  );
}

function MissingPermissions({ names }: { names: readonly string[] }) {
  const missing = { permission: names.join("和"), action };
  useArrivalAnnouncement(translateKey("A00211", missing));
  return <PermissionPrompt {...missing} types={neededPermissions} />;
}
