import { useState } from "react";
import { translateKey } from "../../core/translations.ts";
import { TabFrame } from "../../ui/tabs/tab-frame.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { CameraPage } from "../../vision/camera/camera-page.tsx";
import type { CameraService } from "../../vision/camera/camera-service.ts";
import { recognitionRoutes } from "../../vision/recognition/recognition-routes.ts";

/** The live picture. A mode that a route asks for is named, and not there yet. */
export function RecognitionTab({ tab, camera }: TabPageProps & { camera: CameraService }) {
  const [isVisible, setVisible] = useState(false);
  const [mode, setMode] = useState<string>();
  useTabPage(tab, {
    visibilityChanged: setVisible,
    openRoute: ({ segments: [segment] }) =>
      setMode(recognitionRoutes.find(({ path }) => path === `recognition/${segment}`)?.label),
  });
  return (
    <TabFrame title={mode ?? translateKey("A00016")}>
      {mode && <p>这个功能还没有完成，现在只能看画面和拍照。</p>}
      <CameraPage camera={camera} isVisible={isVisible} />
    </TabFrame>
  );
}
