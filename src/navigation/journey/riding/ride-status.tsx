import { passedStationText } from "../../guidance/sentences/journey-sentences.ts";
import type { TransitInfo } from "../../guidance/journey/transit-info.ts";
import type { JourneyBloc } from "../journey-bloc.ts";
import { useJourney } from "../use-journey.ts";
import { stopCountOf } from "./ride-texts.ts";
import styles from "./riding-view.module.css";

/** How many stops it still is. On the metro nobody can count them. No live region: the voice tells in time. */
export function RideStatus({ bloc, ride }: { bloc: JourneyBloc; ride: TransitInfo }) {
  const left = useJourney(bloc, ({ remainingStops }) => remainingStops);
  const { name } = ride.arrivalStop;
  const hasPassed = useJourney(bloc, ({ transitStage }) => transitStage === "passed");
  if (ride.type === "subway") return <div className={styles["left"]} />;
  if (hasPassed) return <p className={styles["left"]}>{passedStationText(name)}</p>;
  // All of them, since nobody has counted.
  if (left === undefined) return <p className={styles["left"]}>{`共${stopCountOf(ride)}站，到${name}下车`}</p>;
  if (left < 2) {
    return <p className={styles["left"]}>{left === 1 ? `下一站到${name}下车` : `已到达下车站${name}`}</p>;
  }
  return (
    <div className={styles["left"]}>
      <p className="visually-hidden">{`还剩${left}站到${name}下车`}</p>
      <p aria-hidden>
        还剩 <b>{left}</b> 站
      </p>
      <p aria-hidden>{`到${name}下车`}</p>
    </div>
  );
}
