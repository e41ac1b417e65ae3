import { useEffect, useRef, useState, type PointerEvent } from "react";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { translateKey } from "../../../core/language/translations.ts";
import type { DeviceSpeechSynthesizer } from "../../../speech/output/device-speech-synthesizer.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useScreenReader } from "../../../ui/behaviours/use-screen-reader.ts";
import { useShown } from "../../../ui/behaviours/use-shown.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import { brandOf, channelOfBrand } from "../../updates/device-brand.ts";
import { fastest, slowest, SpeechRateBloc } from "./speech-rate-bloc.ts";
import styles from "./speech-rate-slider.module.css";

type SpeechRateSliderProps = { config: ConfigManager; speech: DeviceSpeechSynthesizer };

/** What one swipe of a screen reader or one press of a key changes, however far the browser would go. */
const step = 0.05;

const percentOf = (rate: number) => `${translateKey("A00076")}${Math.round(rate * 100)}`;

export function SpeechRateSlider({ config, speech }: SpeechRateSliderProps) {
  const { announcer } = useUi();
  const shown = useShown();
  const bloc = useBloc(() => new SpeechRateBloc({ config, speech, announcer, shown }));
  const { rate } = useBlocState(bloc);
  const isMute = useMuteSlider();
  const finger = useRef<{ readonly x: number; hasMoved: boolean }>(undefined);
  const label = translateKey("A00074");
  const tell = () => requestAnimationFrame(() => announcer.announce(`${label} ${percentOf(bloc.state.rate)}`));

  const change = (value: number) => {
    if (finger.current) {
      if (!isMute || finger.current.hasMoved) bloc.add({ type: "rateChosen", rate: value });
      return;
    }
    if (value === rate) return;
    bloc.add({ type: "rateChosen", rate: rate + Math.sign(value - rate) * step });
    if (isMute) tell();
  };
  const putDown = ({ clientX }: PointerEvent) => {
    finger.current = { x: clientX, hasMoved: false };
    const lifted = new AbortController();
    const lift = ({ pointerType }: globalThis.PointerEvent) => {
      finger.current = undefined;
      lifted.abort();
      // A range keeps the touches of a finger to itself: no click follows them.
      if (isMute && pointerType !== "mouse") tell();
    };
    addEventListener("pointerup", lift, lifted);
    addEventListener("pointercancel", lift, lifted);
  };
  return (
    <div className={styles["rate"]}>
      <span aria-hidden className={styles["texts"]}>
        <span>{label}</span>
        <span className={styles["value"]}>{percentOf(rate)}</span>
      </span>
      <input
        type="range"
        aria-label={label}
        aria-valuetext={percentOf(rate)}
        min={slowest}
        max={fastest}
        step={0.01}
        value={rate}
        onChange={(event) => change(event.target.valueAsNumber)}
        onPointerDown={putDown}
        onPointerMove={({ clientX }) => {
          if (finger.current && Math.abs(clientX - finger.current.x) > 10) finger.current.hasMoved = true;
        }}
        onClick={() => isMute && tell()}
      />
    </div>
  );
}

/** With a screen reader on these phones a slider says nothing when it moves, and a tap on it only asks where it stands. */
function useMuteSlider() {
  const { device } = useUi().platform;
  const [isHuaweiOrHonor, setHuaweiOrHonor] = useState(false);
  useEffect(() => {
    void device.deviceInformation().then(
      (information) => setHuaweiOrHonor(channelOfBrand(brandOf(information)) === "huawei"),
      () => {},
    );
  }, [device]);
  return useScreenReader() && isHuaweiOrHonor;
}
