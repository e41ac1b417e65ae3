import { useEffect, useRef } from "react";
import { print } from "../../../../core/print.ts";
import { printed } from "../../../../core/printed-form.ts";
import { useBlocState } from "../../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../../ui/pages/page-context.ts";
import type { DevicePermissions } from "../../../../ui/permissions/device-permissions.ts";
import { PushButton } from "../../../../ui/controls/push-button.tsx";
import { showSnackBar } from "../../../../ui/pieces/snack-bar.ts";
import { LayeredBoxPainter } from "../../../camera/painters/layered-box-painter.ts";
import { Painting } from "../../../camera/painters/painting.tsx";
import type { TrafficLightImageProbeMode } from "../../finder/photo/photo-probe.ts";
import type { TrafficLight } from "../../finder/traffic-light.ts";
import type { EffectiveExposureMode } from "../../traffic-light-exposure.ts";
import styles from "./debug-tools.module.css";
import type { PhotoProbeBloc, TrafficLightImageProbeResult } from "./photo-probe-bloc.ts";
import { pickPhoto } from "./pick-photo.ts";

type PhotoSectionProps = {
  probe: PhotoProbeBloc;
  exposure: EffectiveExposureMode;
  permissions: Pick<DevicePermissions, "status">;
};

/** A photo from the album, looked at as the live picture is. */
export function PhotoSection({ probe, exposure, permissions }: PhotoSectionProps) {
  const { platform, pages, announcer } = useUi();
  const { probeBusy, probeResult, trouble } = useBlocState(probe);
  const choose = async (mode: TrafficLightImageProbeMode) => {
    try {
      const chosen = await pickPhoto({ permissions, pages, photos: platform.photos });
      if (!chosen) return;
      const order = { mode, exposure, path: chosen.name };
      probe.add({ type: "TrafficLightImageProbeRequested", photo: chosen.image, order });
    } catch (error) {
      print(() => `TrafficLightDetBloc: ${printed(error)}`);
      showSnackBar(announcer, "相册打不开，请再试一次", { isFailure: true });
    }
  };
  return (
    <>
      <h2>相册图片检测</h2>
      <div className={styles["bar"]}>
        <PushButton isDisabled={probeBusy} onPress={() => void choose("native")}>
          {probeBusy ? "处理中..." : "相册原生"}
        </PushButton>
        <PushButton isDisabled={probeBusy} onPress={() => void choose("postprocessed")}>
          相册后处理
        </PushButton>
      </div>
      <output>{trouble}</output>
      {probeResult ? <ProbeResult result={probeResult} /> : <p>从本地相册选一张图后，这里会展示原生或后处理结果。</p>}
    </>
  );
}

function ProbeResult({ result }: { result: TrafficLightImageProbeResult }) {
  const { mode, rawLights, candidateLights, finalLights, lines } = result;
  return (
    <>
      <p>{`当前结果：${mode === "native" ? "相册原生检测" : "相册后处理检测"}`}</p>
      <AlbumResultView result={result} />
      <p className={styles["legend"]}>
        <span data-layer="raw">{`raw ${rawLights.length}`}</span>
        <span data-layer="candidate">{`candidate ${candidateLights.length}`}</span>
        <span data-layer="final">{`final ${finalLights.length}`}</span>
      </p>
      <pre>{lines.join("\n")}</pre>
    </>
  );
}

const boxOf = ({ x: left, y: top, width, height }: TrafficLight) => ({ left, top, width, height });

/** The photo with the boxes of each step over it. */
function AlbumResultView({ result }: { result: TrafficLightImageProbeResult }) {
  const { picture, width, height, rawLights, candidateLights, finalLights } = result;
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const { current } = canvas;
    // A newer photo may have taken its place: then it has no size any more.
    if (!current || picture.width === 0) return;
    [current.width, current.height] = [picture.width, picture.height];
    current.getContext("2d")!.drawImage(picture, 0, 0);
  }, [picture]);
  const painter = new LayeredBoxPainter({
    imageWidth: width,
    imageHeight: height,
    firstLayer: rawLights.map(boxOf),
    secondLayer: candidateLights.map(boxOf),
    finalLayer: finalLights.map(boxOf),
  });
  return (
    <figure>
      <figcaption>相册检测结果图</figcaption>
      <div className={styles["photo"]} style={{ aspectRatio: width / height }}>
        <canvas ref={canvas} />
        <Painting painter={painter} />
      </div>
    </figure>
  );
}
