import type { Segment } from "../../guidance/journey/journey.ts";
import { LineChoice } from "../../preview/ride/line-choice.tsx";
import { boardLine, chosenLine, isRide, linesOf } from "../../preview/ride/ride-lines.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import { useJourney } from "../use-journey.ts";
import styles from "./riding-view.module.css";

type TakenLineProps = { bloc: JourneyBloc; segment: Segment; segmentIndex: number };

/** With which line one rides, and the choice of another if there is one. */
export function TakenLine({ bloc, segment, segmentIndex }: TakenLineProps) {
  const chosen = useJourney(bloc, ({ selectedBusLines }) => selectedBusLines.get(segmentIndex) ?? 0);
  if (!isRide(segment)) return null;
  const boarding = boardLine(chosenLine(segment, chosen));
  if (linesOf(segment).length < 2) return <p className={styles["header"]}>{boarding}</p>;
  return (
    <div className={styles["header"]}>
      <LineChoice
        ride={segment}
        selectedLine={chosen}
        onSelect={(lineIndex) => bloc.add({ type: "BusLineSelected", segmentIndex, lineIndex })}
      >
        {boarding}
      </LineChoice>
    </div>
  );
}
