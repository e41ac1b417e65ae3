import { ownPlace } from "../../../positioning/own-place.ts";
import { formatDistance } from "../../../positioning/spoken-measures.ts";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import { isRide } from "../../preview/ride/ride-lines.ts";
import { walkTexts } from "../../preview/ride/segment-list.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { isChangingInStation, remainingMetres, segmentIndexOf } from "../journey-state.ts";
import { RideStatus } from "../riding/ride-status.tsx";
import { StopList } from "../riding/stop-list.tsx";
import { TakenLine } from "../riding/taken-line.tsx";
import { useJourney } from "../use-journey.ts";
import styles from "./journey-overview-page.module.css";

/** The leg under way: the stops of a ride, or what one does on a walk. */
export function PresentSegment({ bloc }: { bloc: JourneyBloc }) {
  const journey = useJourney(bloc, (state) => state.journey);
  const index = useJourney(bloc, segmentIndexOf);
  const steps = useJourney(bloc, ({ currentSegment }) => currentSegment?.segment.steps) ?? [];
  // Inside a station nobody knows how far somebody has come.
  const isLed = useJourney(bloc, (state) => !state.arrived && !isChangingInStation(state));
  const rest = useJourney(bloc, (state) => formatDistance(remainingMetres(state)));
  const segment = journey.path.segments[index];
  if (isRide(segment)) {
    return (
      <div className={styles["present"]}>
        <TakenLine bloc={bloc} segment={segment} segmentIndex={index} />
        <RideStatus bloc={bloc} ride={segment.transit} />
        <StopList ride={segment.transit} />
      </div>
    );
  }
  const { title, detail } = walkTexts(journey, index, ownPlace, true);
  const instructions = steps.flatMap(({ instruction }) => (instruction ? [instruction] : []));
  return (
    <div className={styles["present"]}>
      <p className={styles["title"]}>
        <WholeWords>{title === "步行" ? detail : `${title}，${detail}`}</WholeWords>
      </p>
      {isLed && <p>{`剩余${rest}`}</p>}
      {instructions.length > 0 && (
        <ol className={styles["steps"]}>
          {instructions.map((instruction, i) => (
            <li key={i}>
              <WholeWords>{instruction}</WholeWords>
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}
