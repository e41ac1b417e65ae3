import { useEffect, useRef } from "react";
import { useBack } from "../../ui/behaviours/use-back.ts";
import { useBloc } from "../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useIsShown } from "../../ui/behaviours/use-shown.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { TurningRing } from "../../ui/pieces/turning-ring.tsx";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import type { NavigationEngine } from "../guidance/engine/navigation-engine.ts";
import type { Journey } from "../guidance/journey/journey.ts";
import { JourneyBloc, type JourneyServices } from "./journey-bloc.ts";
import { useAskToEnd } from "./journey-buttons.tsx";
import styles from "./journey-page.module.css";
import { isRide } from "../preview/ride/ride-lines.ts";
import { isChangingInStation, segmentIndexOf } from "./journey-state.ts";
import { RidingView } from "./riding/riding-view.tsx";
import { TransferView } from "./riding/transfer-view.tsx";
import { useJourney } from "./use-journey.ts";
import { WalkingSegmentView, type WalkingServices } from "./walking/walking-segment-view.tsx";

export type JourneyPageServices = JourneyServices & WalkingServices & { readonly createEngine: () => NavigationEngine };

type JourneyPageProps = TabPageProps & { journey: Journey; services: JourneyPageServices; onEnded: () => void };

/** A journey under way. It goes on while another page or tab is open, and ends with this page. */
export function JourneyPage({ tab, journey, services, onEnded }: JourneyPageProps) {
  const bloc = useBloc(() => new JourneyBloc(services.createEngine(), journey, services, tab.shown));
  const status = useJourney(bloc, (state) => state.status);
  const index = useJourney(bloc, segmentIndexOf);
  const title = useRef<HTMLHeadingElement>(null);
  const segment = useJourney(bloc, (state) => state.journey.path.segments[segmentIndexOf(state)]);
  const isChanging = useJourney(bloc, isChangingInStation);
  // What a change of lines shows has a title of its own.
  const isShown = useIsShown();
  useFocusRescue(title, isShown && !isChanging ? `${status} ${index}` : undefined);
  // Whoever presses "back" wants to leave the guidance: pressed twice, it would end the whole app.
  const askToEnd = useAskToEnd(bloc);
  useBack(isShown && status !== "ended" ? () => void askToEnd() : undefined);
  useEffect(() => {
    if (status === "ended") onEnded();
  }, [status, onEnded]);
  if (status === "ended") return null;
  return (
    <div className={styles["page"]}>
      <h1 ref={title} tabIndex={-1}>{`前往${journey.destinationName}`}</h1>
      {status === "loading" && <Preparing bloc={bloc} />}
      {status === "active" &&
        (isChanging ? (
          <TransferView bloc={bloc} routes={services.routes} />
        ) : isRide(segment) ? (
          <RidingView key={`riding_${index}`} bloc={bloc} segment={segment} routes={services.routes} />
        ) : (
          <WalkingSegmentView key={`walking_${index}`} bloc={bloc} services={services} />
        ))}
    </div>
  );
}

function Preparing({ bloc }: { bloc: JourneyBloc }) {
  const askToEnd = useAskToEnd(bloc);
  const hasFailed = useJourney(bloc, (state) => state.hasNoRoute);
  return (
    <div className={styles["preparing"]}>
      {!hasFailed && <TurningRing />}
      <p>{hasFailed ? "导航启动失败" : "正在准备导航"}</p>
      <PushButton onPress={() => void askToEnd()}>退出导航</PushButton>
    </div>
  );
}
