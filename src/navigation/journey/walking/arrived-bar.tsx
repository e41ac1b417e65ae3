import { useRef } from "react";
import type { AppRouteService } from "../../../core/routes/app-route-service.ts";
import { appRouteTarget } from "../../../core/routes/app-route-target.ts";
import { useFocusRescue } from "../../../ui/behaviours/use-focus-rescue.ts";
import { PushButton } from "../../../ui/pieces/push-button.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { segmentIndexOf } from "../journey-state.ts";
import { useAskToEnd } from "../use-ask-to-end.ts";
import { useJourney } from "../use-journey.ts";
import styles from "./walking-segment-view.module.css";

const exploring = appRouteTarget(["recognition", "autoExplore"]);

type ArrivedBarProps = { bloc: JourneyBloc; name: string; routes: AppRouteService; onNextStep: () => void };

/** The walk's end is reached: what can follow. */
export function ArrivedBar({ bloc, name, routes, onNextStep }: ArrivedBarProps) {
  const ride = useJourney(bloc, (state) => state.journey.path.segments[segmentIndexOf(state) + 1]?.transit);
  const askToEnd = useAskToEnd(bloc);
  const place = useRef<HTMLParagraphElement>(null);
  useFocusRescue(place, "arrived");
  return (
    <div className={styles["arrived"]}>
      <div className={styles["status"]}>
        <PushButton aria-label="退出导航" onPress={() => void askToEnd()}>
          退出
        </PushButton>
        <p ref={place} tabIndex={-1} className={styles["place"]}>{`已到达${name}`}</p>
      </div>
      <div className={styles["next"]}>
        <PushButton onPress={() => routes.validateAndDispatch(exploring)}>探索</PushButton>
        {ride ? (
          <PushButton look="primary" onPress={onNextStep}>
            {`下一步，搭乘${ride.lineName}到${ride.arrivalStop.name}站`}
          </PushButton>
        ) : (
          <PushButton look="primary" onPress={() => bloc.add({ type: "EndRequested" })}>
            退出导航
          </PushButton>
        )}
      </div>
    </div>
  );
}
