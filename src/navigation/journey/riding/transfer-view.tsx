import { useEffect, useRef } from "react";
import type { AppRouteService } from "../../../core/routes/app-route-service.ts";
import { requestAccessibilityFocus } from "../../../ui/behaviours/use-accessibility-focus.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { PushButton } from "../../../ui/controls/push-button.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { ExploreButton, LeaveButton, OverviewButton } from "../journey-buttons.tsx";
import { segmentIndexOf } from "../journey-state.ts";
import { useJourney } from "../use-journey.ts";
import { useSettled } from "../use-settled.ts";
import { lineText } from "../../routes/transit-line.ts";
import { directionText } from "./ride-texts.ts";
import styles from "./riding-view.module.css";
import { useTold } from "./use-told.ts";

/** Inside a station, from one line to the next: there is no way to lead along. */
export function TransferView({ bloc, routes }: { bloc: JourneyBloc; routes: AppRouteService }) {
  const index = useJourney(bloc, segmentIndexOf);
  const metres = useJourney(bloc, ({ transferDistance }) => transferDistance);
  const segments = useJourney(bloc, ({ journey }) => journey.path.segments);
  const title = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    const timer = setTimeout(() => requestAccessibilityFocus(title.current), 100);
    return () => clearTimeout(timer);
  }, []);
  const next = segments[index + 1]?.transit;
  const line = next ? lineText({ name: next.lineName, type: next.type }) : "";
  const walk = `站内步行${metres > 0 ? `${metres}米` : ""}`;
  const direction = next && directionText(next);
  const told = [walk, `换乘${line}`, direction].filter(Boolean).join("，");
  useTold(told);
  const isSettled = useSettled();
  const goOn = () => {
    bloc.add({ type: "TransferPromptDismissed" });
    bloc.engine.confirmTransfer(index);
  };
  return (
    <div className={styles["ride"]}>
      <h2 ref={title} tabIndex={-1} className={styles["header"]}>
        站内换乘
      </h2>
      <div className={styles["transfer"]}>
        <p className="visually-hidden">{told}</p>
        <div aria-hidden className={styles["transferText"]}>
          <Icon name="swap" size={64} />
          <p>{walk}</p>
          <p>
            <b>换乘{line}</b>
          </p>
          {direction && <p>{direction}</p>}
        </div>
      </div>
      <div className={styles["controls"]}>
        <div className={styles["status"]}>
          <LeaveButton bloc={bloc} />
          <OverviewButton bloc={bloc} />
        </div>
        <div className={styles["next"]}>
          <ExploreButton routes={routes} />
          <PushButton look="primary" isDisabled={!isSettled} onPress={goOn}>{`下一步，搭乘${line}`}</PushButton>
        </div>
      </div>
    </div>
  );
}
