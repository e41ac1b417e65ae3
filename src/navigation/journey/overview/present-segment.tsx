import { formatDistance } from "../../../positioning/spoken-measures.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import { remainingMetres, segmentIndexOf } from "../journey-state.ts";
import { LineChoice } from "../riding/line-choice.tsx";
import { RideStatus } from "../riding/ride-status.tsx";
import { lineText, ownLineOf } from "../riding/ride-texts.ts";
import { StopList } from "../riding/stop-list.tsx";
import { useJourney } from "../use-journey.ts";
import styles from "./journey-overview-page.module.css";
import { walkText } from "./segment-texts.ts";

/** The leg under way: the stops of a ride, or what one does on a walk. */
export function PresentSegment({ bloc }: { bloc: JourneyBloc }) {
  const journey = useJourney(bloc, (state) => state.journey);
  const index = useJourney(bloc, segmentIndexOf);
  const steps = useJourney(bloc, ({ currentSegment }) => currentSegment?.segment.steps) ?? [];
  const rest = useJourney(bloc, (state) => (state.arrived ? undefined : formatDistance(remainingMetres(state))));
  const ride = journey.path.segments[index]?.transit;
  if (ride) {
    const boarding = <p className={styles["title"]}>{`搭乘${lineText(ownLineOf(ride))}`}</p>;
    return (
      <div className={styles["present"]}>
        {(ride.alternatives?.length ?? 0) > 1 ? (
          <LineChoice bloc={bloc} segmentIndex={index} ride={ride} label="线路">
            {boarding}
          </LineChoice>
        ) : (
          boarding
        )}
        <RideStatus bloc={bloc} ride={ride} />
        <StopList ride={ride} />
      </div>
    );
  }
  const instructions = steps.flatMap(({ instruction }) => (instruction ? [instruction] : []));
  return (
    <div className={styles["present"]}>
      <p className={styles["title"]}>{walkText(journey, index).spoken}</p>
      {rest && <p>{`剩余${rest}`}</p>}
      <ol className={styles["steps"]}>
        {instructions.map((instruction, i) => (
          <li key={i}>{instruction}</li>
        ))}
      </ol>
    </div>
  );
}
