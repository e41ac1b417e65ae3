import { useState } from "react";
import { useBack } from "../../../ui/behaviours/use-back.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { useWaitingAnnouncement } from "../../../ui/behaviours/use-waiting-announcement.ts";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { PillButton } from "../../../ui/controls/pill-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { TurningRing } from "../../../ui/pieces/turning-ring.tsx";
import type { TransitLineOption } from "../../guidance/journey/transit-info.ts";
import { lineText } from "../../routes/transit-line.ts";
import { RideMap } from "../map/transit-segment-map-screen.tsx";
import type { RideLine } from "../preview-route.ts";
import type { PreviewServices } from "../preview-services.ts";
import { useTapFeedback } from "../../routes/use-tap-feedback.ts";
import { LineChoice } from "./line-choice.tsx";
import { LineStopsBloc, shownLine } from "./line-stops-bloc.ts";
import styles from "./line-stops-screen.module.css";
import { linesOf, stopsOn } from "./ride-lines.ts";

const loading = "正在加载站点信息...";

type LineStopsScreenProps = PageProps<RideLine, number> & { services: PreviewServices };

/** The stops of a ride, from boarding to alighting, and the way that it takes on the map. */
export function LineStopsScreen({ args, close, services }: LineStopsScreenProps) {
  const { ride } = args;
  const bloc = useBloc(() => new LineStopsBloc(ride, args.selectedLine, services.amap));
  const state = useBlocState(bloc);
  const { selectedLine } = state;
  const { line, isLoading } = shownLine(ride, state);
  const giveFeedback = useTapFeedback();
  const [isMap, setMap] = useState(false);
  // Every way back brings the line along: the button, the system's gesture, the key.
  useBack(() => close(selectedLine));
  const showTab = (isWanted: boolean) => {
    giveFeedback();
    setMap(isWanted);
  };
  const name = lineText(line);
  const count = `共${stopsOn(line)}站`;
  useWaitingAnnouncement(isLoading ? loading : undefined, `${name}，${count}`);
  return (
    <ScreenFrame title="途经站点">
      <div className={styles["tabs"]}>
        <PillButton label="途经站点" selected={!isMap} onPress={() => showTab(false)} />
        <PillButton label="路线地图" selected={isMap} onPress={() => showTab(true)} />
      </div>
      {linesOf(ride).length > 1 ? (
        <div className={styles["header"]}>
          <LineChoice
            ride={ride}
            selectedLine={selectedLine}
            onSelect={(index) => bloc.add({ type: "lineSelected", index })}
          >
            {name}
          </LineChoice>
          <span className={styles["count"]}>{count}</span>
        </div>
      ) : (
        <p className={styles["header"]}>
          <span className="visually-hidden">{`${name}，${count}`}</span>
          <b aria-hidden>{name}</b>
          <span aria-hidden className={styles["count"]}>
            {count}
          </span>
        </p>
      )}
      {isLoading ? (
        <div className={styles["loading"]}>
          <TurningRing />
          <p>{loading}</p>
        </div>
      ) : isMap ? (
        <div className={styles["map"]}>
          <RideMap key={selectedLine} ride={ride} line={line} services={services} />
        </div>
      ) : (
        <Stops line={line} />
      )}
    </ScreenFrame>
  );
}

const Stops = ({ line: { stops, type } }: { line: TransitLineOption }) => (
  <ul className={styles["stops"]} data-mode={type}>
    {stops.map((stop, i) => {
      const tag = i === 0 ? "上车" : i === stops.length - 1 ? "下车" : undefined;
      return (
        <li key={`${stop.name} ${i}`} data-end={tag && true}>
          <span className="visually-hidden">{tag ? `${stop.name}，${tag}站` : stop.name}</span>
          <span aria-hidden>
            {stop.name} {tag && <small>{tag}</small>}
          </span>
        </li>
      );
    })}
  </ul>
);
