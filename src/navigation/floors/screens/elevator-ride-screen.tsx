import { useEffect, useRef, useState } from "react";
import { Icon } from "../../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../../ui/pages/page-context.ts";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import type { VibrateService } from "../../../speech/sounds/vibrate-service.ts";
import { CurrentFloorDisplay } from "./current-floor-display.tsx";
import styles from "./elevator-ride-screen.module.css";
import type { FloorDetectionBloc } from "../floor-detection-bloc.ts";
import { rideStatus, type RideStatus } from "./ride-status.ts";
import { useFloorState } from "./use-floor-state.ts";

/** The title is read first. */
const landing = 1000;

type ElevatorRideScreenProps = PageProps<{ bloc: FloorDetectionBloc }> & { vibration: VibrateService };

/** Follows a ride in very large type. Whoever leaves it ends the ride. */
export function ElevatorRideScreen({ args: { bloc }, close, vibration }: ElevatorRideScreenProps) {
  const state = useFloorState(bloc);
  const status = rideStatus(state);
  useLiveStatus(status, state.isMuted);
  const stop = () => {
    void vibration.mediumImpactFeedback();
    close();
  };
  return (
    <ScreenFrame
      title="自动检测楼层"
      footer={
        <div className={styles["buttons"]}>
          <PushButton look="danger" className={styles["stop"]!} onPress={stop}>
            停止检测
          </PushButton>
          <PushButton
            aria-label={state.isMuted ? "取消静音" : "静音"}
            onPress={() => bloc.add({ type: "FloorMuteToggled" })}
          >
            <Icon name={state.isMuted ? "volume-off" : "volume"} size={28} />
          </PushButton>
        </div>
      }
    >
      <div className={styles["status"]}>{status && <Status status={status} />}</div>
    </ScreenFrame>
  );
}

function Status({ status }: { status: RideStatus }) {
  if (status.kind === "floor") return <CurrentFloorDisplay label={status.label} name={status.text} />;
  if (status.kind === "unknown") return <CurrentFloorDisplay name={status.text} />;
  return (
    <p className={styles["text"]} data-kind={status.kind}>
      {status.text}
    </p>
  );
}

/** Says what changes. The arrival is the app's own voice to tell, unless that is muted. */
function useLiveStatus(status: RideStatus | undefined, isMuted: boolean) {
  const { announcer, platform } = useUi();
  const [isLive, setLive] = useState(false);
  // The floor from which the ride begins is no news.
  const said = useRef(status?.kind === "floor" ? status.text : undefined);
  useEffect(() => {
    const timer = setTimeout(() => setLive(true), landing);
    return () => clearTimeout(timer);
  }, []);
  const text = status?.text;
  const isArrival = status?.kind === "floor" && status.isTarget;
  useEffect(() => {
    if (!isLive || text === undefined || text === said.current) return;
    said.current = text;
    // Without a screen reader the announcer speaks in the app's voice, which the user may have muted.
    if (isArrival ? isMuted && platform.screenReader.isOn : !isMuted || platform.screenReader.isOn) {
      announcer.announce(text);
    }
  }, [isLive, text]);
}
