import { useEffect, useState } from "react";
import { createPortal } from "react-dom";
import { useBloc, useBlocState } from "../../../../ui/behaviours/use-bloc.ts";
import { PillButton } from "../../../../ui/controls/pill-button.tsx";
import type { DevicePermissions } from "../../../../ui/permissions/device-permissions.ts";
import { Painting } from "../../../camera/painters/painting.tsx";
import { TrafficLightBoxPainter } from "../../../camera/painters/traffic-light-box-painter.ts";
import type { DetectStrategy } from "../../finder/detect-strategy.ts";
import type { TrafficLightFinder } from "../../finder/traffic-light-finder.ts";
import { green } from "../../finder/traffic-light.ts";
import type { PipelineFrameResult } from "../../traffic-light-pipeline.ts";
import type { TrafficLightDetBloc } from "../traffic-light-det-bloc.ts";
import styles from "./debug-tools.module.css";
import { figuresBefore, statusLine, timingLines } from "./live-figures.ts";
import { PhotoProbeBloc } from "./photo-probe-bloc.ts";
import { PhotoSection } from "./photo-section.tsx";

const strategies: readonly (readonly [label: string, strategy: DetectStrategy])[] = [
  ["全640", "fullOnly"],
  ["640+滑窗", "fullPlusSliding"],
  ["纯滑窗", "slidingOnly"],
  ["双1080", "twoSquare"],
];
const gates = [
  ["门关", 0],
  ["门03", 0.03],
  ["门05", 0.05],
  ["门08", 0.08],
] as const;

export type DebugToolsServices = {
  readonly finder: Pick<TrafficLightFinder, "probe">;
  readonly permissions: Pick<DevicePermissions, "status">;
};

type DebugToolsProps = {
  bloc: TrafficLightDetBloc;
  services: DebugToolsServices;
  /** The live picture, while there is one. */
  place: HTMLElement | null;
};

/** For developers, over the live picture: how the crossing is looked at, what was found, and the same for photos. */
export function DebugTools({ bloc, services, place }: DebugToolsProps) {
  const state = useBlocState(bloc);
  const { nativeMode, detectStrategy, contentGate, kind } = state;
  const [debugEnabled, setDebugEnabled] = useState(false);
  const probe = useBloc(() => new PhotoProbeBloc(services.finder));
  const frame = useLastFrame(bloc);
  const figures = (kind === "running" && frame) || figuresBefore(nativeMode);
  useEffect(() => () => restore(bloc), [bloc]);

  const setNative = (native: boolean) => {
    if (native === nativeMode) return;
    bloc.add({ type: "TrafficLightNativeModeChanged", native });
    probe.add({ type: "TrafficLightImageProbeDropped" });
  };
  const toggleDebug = () => {
    setDebugEnabled(!debugEnabled);
    if (debugEnabled) probe.add({ type: "TrafficLightImageProbeDropped" });
  };
  if (!place) return null;
  return createPortal(
    <>
      {kind === "running" && frame && <LiveBoxes frame={frame} />}
      <section className={styles["tools"]} aria-label="红绿灯调试">
        <div className={styles["bar"]}>
          <PillButton
            label={nativeMode ? "原生识别中" : "原生识别"}
            selected={nativeMode}
            onPress={() => setNative(!nativeMode)}
          />
          <PillButton label={debugEnabled ? "调试已开" : "打开调试"} selected={debugEnabled} onPress={toggleDebug} />
          {debugEnabled &&
            strategies.map(([label, strategy]) => (
              <PillButton
                key={label}
                label={label}
                selected={strategy === detectStrategy}
                onPress={() => bloc.add({ type: "TrafficLightDetectStrategyChanged", strategy })}
              />
            ))}
          {debugEnabled &&
            gates.map(([label, threshold]) => (
              <PillButton
                key={label}
                label={label}
                selected={threshold === contentGate}
                onPress={() => bloc.add({ type: "TrafficLightContentGateChanged", threshold })}
              />
            ))}
        </div>
        {debugEnabled && (
          <div className={styles["steps"]}>
            <h2>逐步调试</h2>
            <p>打开后等待下一帧推理，即可看到原图、结果图、各阶段框数量和 ROI/track 状态。</p>
            <h2>实时原生调试</h2>
            <div className={styles["bar"]}>
              <PillButton
                label={nativeMode ? "实时原生中" : "切到实时原生"}
                selected={nativeMode}
                onPress={() => setNative(true)}
              />
              <PillButton label="切到处理链" selected={!nativeMode} onPress={() => setNative(false)} />
            </div>
            <p>
              {nativeMode
                ? "当前是实时原生模式：调试面板展示当前摄像头原生结果，并会把每帧 raw / merge / dedupe 信息打到控制台。"
                : "当前是处理链模式：下方显示每帧 prepare / infer / filter / confirm / smooth 等耗时。"}
            </p>
            {figures.debugLines.length > 0 && <pre>{figures.debugLines.join("\n")}</pre>}
            <PhotoSection probe={probe} exposure={state.effectiveExposureMode} permissions={services.permissions} />
          </div>
        )}
        {kind === "running" && (
          <div className={styles["figures"]} aria-hidden="true">
            <p>
              {statusLine(state, figures, debugEnabled)} <SurestLight lights={figures.lights} />
            </p>
            <pre>{timingLines(figures).join("\n")}</pre>
          </div>
        )}
      </section>
    </>,
    place,
  );
}

/** Whoever leaves the developer mode sees the crossing as everybody does. */
function restore(bloc: TrafficLightDetBloc) {
  bloc.add({ type: "TrafficLightNativeModeChanged", native: false });
  bloc.add({ type: "TrafficLightDetectStrategyChanged", strategy: "twoSquare" });
  bloc.add({ type: "TrafficLightContentGateChanged", threshold: 0.03 });
}

function useLastFrame(bloc: TrafficLightDetBloc) {
  const [frame, setFrame] = useState<PipelineFrameResult>();
  useEffect(() => {
    const endings = [
      bloc.frames.add(setFrame),
      // What was seen before isn't there any more.
      bloc.subscribe(({ kind }) => kind !== "running" && setFrame(undefined)),
    ];
    return () => {
      for (const end of endings) end();
    };
  }, [bloc]);
  return frame;
}

function LiveBoxes({ frame: { lights, width, height } }: { frame: PipelineFrameResult }) {
  const boxes = lights.map(({ x, y, label, prob, ...size }) => {
    return { left: x, top: y, width: size.width, height: size.height, classIndex: label, confidence: prob };
  });
  return <Painting painter={new TrafficLightBoxPainter(boxes, { width, height })} />;
}

function SurestLight({ lights }: Pick<PipelineFrameResult, "lights">) {
  const surest = lights.toSorted((a, b) => a.prob - b.prob).at(-1);
  if (!surest) return null;
  const isGreen = surest.label === green;
  return <b data-light={isGreen ? "green" : "red"}>{isGreen ? "绿灯" : "红灯"}</b>;
}
