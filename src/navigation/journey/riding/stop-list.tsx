import type { TransitInfo } from "../../guidance/journey/transit-info.ts";
import { Icon } from "../../../ui/icons/icon.tsx";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import { rideIcon } from "./next-step.ts";
import styles from "./riding-view.module.css";
import { rideSummary } from "./ride-texts.ts";

/** Where a ride leads, and all its stops, the first and the last included. */
export function StopList({ ride }: { ride: TransitInfo }) {
  const stops = [ride.departureStop, ...ride.viaStops, ride.arrivalStop];
  return (
    <ul className={styles["stops"]} data-mode={ride.type}>
      <li className={styles["summary"]}>
        <WholeWords>{rideSummary(ride)}</WholeWords>
      </li>
      {stops.map(({ name }, i) => {
        const tag = i === 0 ? "上车" : i === stops.length - 1 ? "下车" : undefined;
        return (
          <li key={`${name} ${i}`} className={styles["stop"]}>
            <span className="visually-hidden">{tag ? `${name}，${tag}站` : name}</span>
            <span aria-hidden className={styles["stopName"]}>
              {name}
              {tag && <small>{tag}</small>}
              {i === 0 && <Icon name={rideIcon(ride)} size={20} />}
            </span>
          </li>
        );
      })}
    </ul>
  );
}
