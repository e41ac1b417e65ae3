import type { ReactNode } from "react";
import { Icon, type IconName } from "../../../ui/icons/icon.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { segmentIndexOf } from "../journey-state.ts";
import { LineChoice } from "../riding/line-choice.tsx";
import { rideIcon } from "../riding/next-step.ts";
import { useJourney } from "../use-journey.ts";
import styles from "./journey-overview-page.module.css";
import { pathParts, rideText, walkText, type SegmentText } from "./segment-texts.ts";

/** The whole way, leg by leg. Whoever rides may take another line. */
export function SegmentList({ bloc }: { bloc: JourneyBloc }) {
  const journey = useJourney(bloc, (state) => state.journey);
  const current = useJourney(bloc, segmentIndexOf);
  const { path, destinationName } = journey;
  const summary = pathParts(path);
  return (
    <>
      <p className={styles["summary"]}>
        <span className="visually-hidden">{summary.join("，")}</span>
        <span aria-hidden>{summary.join("  ")}</span>
      </p>
      <ol className={styles["list"]}>
        {path.segments.map(({ transit, duration }, i) => {
          const text = transit ? rideText(transit, duration) : walkText(journey, i);
          const icon = transit ? rideIcon(transit) : i === 0 ? "location" : "walk";
          const here = i === current ? "，当前位置" : "";
          const row = <Row icon={icon} text={text} />;
          if (transit && (transit.alternatives?.length ?? 0) > 1) {
            const label = `${text.title}，${text.spoken}${here}`;
            return (
              <li key={i} data-current={i === current || undefined}>
                <LineChoice bloc={bloc} segmentIndex={i} ride={transit} label={label}>
                  {row}
                </LineChoice>
              </li>
            );
          }
          return (
            <li key={i} data-current={i === current || undefined}>
              <span className="visually-hidden">{`${transit ? `${text.title}，` : ""}${text.spoken}${here}`}</span>
              <div aria-hidden>{row}</div>
            </li>
          );
        })}
        <li>
          <span className="visually-hidden">{`目的地，${destinationName}`}</span>
          <div aria-hidden>
            <Row icon="flag" text={{ title: destinationName, lines: [], spoken: "" }} />
          </div>
        </li>
      </ol>
    </>
  );
}

const Row = ({ icon, text }: { icon: IconName; text: SegmentText }): ReactNode => (
  <div className={styles["row"]}>
    <Icon name={icon} />
    <div>
      <p className={styles["title"]}>{text.title}</p>
      {text.lines.map((line) => (
        <p key={line}>{line}</p>
      ))}
    </div>
  </div>
);
