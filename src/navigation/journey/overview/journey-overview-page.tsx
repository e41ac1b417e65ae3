import { useEffect, useState } from "react";
import { ownPlace } from "../../../positioning/own-place.ts";
import { formatDurationText, formatRouteDistance } from "../../../positioning/spoken-measures.ts";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { PillButton } from "../../../ui/controls/pill-button.tsx";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import type { Path } from "../../guidance/journey/journey.ts";
import type { PlaceAnswerServices } from "../../preview/map/place-answer.ts";
import { RouteOverviewMapView } from "../../preview/map/route-overview-map-view.tsx";
import { usePlaceAnswer } from "../../preview/map/use-place-answer.ts";
import type { UserOnMapServices } from "../../preview/map/user-on-map.ts";
import { SegmentList } from "../../preview/ride/segment-list.tsx";
import type { JourneyBloc } from "../journey-bloc.ts";
import { segmentIndexOf } from "../journey-state.ts";
import { useJourney } from "../use-journey.ts";
import { nextTargetName } from "../voice/guidance-wording.ts";
import styles from "./journey-overview-page.module.css";
import { PresentSegment } from "./present-segment.tsx";

export type OverviewServices = UserOnMapServices & PlaceAnswerServices;
type OverviewProps = PageProps<{ readonly bloc: JourneyBloc }> & { services: OverviewServices };

/** A journey under way, to look through: this leg, and all of them. It lives with the journey's own page. */
export function JourneyOverviewPage({ args: { bloc }, close, services }: OverviewProps) {
  const [isWhole, setWhole] = useState(false);
  const status = useJourney(bloc, (state) => state.status);
  const journey = useJourney(bloc, (state) => state.journey);
  const chosenLines = useJourney(bloc, (state) => state.selectedBusLines);
  const index = useJourney(bloc, segmentIndexOf);
  const tellPlace = usePlaceAnswer(services);
  useEffect(() => {
    if (status === "ended") close();
  }, [status, close]);
  // The way that is led is known better than the one that was planned.
  const present = useJourney(bloc, ({ currentSegment }) => currentSegment?.segment);
  const segments = journey.path.segments.map((segment, i) => (i === index && present ? present : segment));
  const legs = isWhole ? segments : segments.slice(index, index + 1);
  // Another line is another map.
  const drawn = legs.map(({ distance, transit }) => `${distance} ${transit?.lineName ?? ""}`).join();
  return (
    <ScreenFrame title="路线全览">
      <div className={styles["tabs"]}>
        <PillButton label="当前路段" selected={!isWhole} onPress={() => setWhole(false)} />
        <PillButton label="全程" selected={isWhole} onPress={() => setWhole(true)} />
      </div>
      {isWhole ? (
        <>
          <Summary path={journey.path} />
          <SegmentList
            journey={journey}
            startName={ownPlace}
            current={index}
            chosenLines={chosenLines}
            onLineChosen={(segmentIndex, lineIndex) => bloc.add({ type: "BusLineSelected", segmentIndex, lineIndex })}
          />
        </>
      ) : (
        <PresentSegment bloc={bloc} />
      )}
      <div className={styles["map"]}>
        <RouteOverviewMapView
          key={`${isWhole} ${index} ${drawn}`}
          services={services}
          legs={legs}
          endTitle={isWhole ? journey.destinationName : nextTargetName({ journey, index })}
          onPlaceAsked={tellPlace}
        />
      </div>
    </ScreenFrame>
  );
}

function Summary({ path: { distance, duration, walkingDistance = 0, transferCount = 0 } }: { path: Path }) {
  const parts = [
    `全程${formatRouteDistance(distance)}`,
    `预计${formatDurationText(duration)}`,
    walkingDistance > 0 && `步行${formatRouteDistance(walkingDistance)}`,
    transferCount > 0 && `换乘${transferCount}次`,
  ].filter(Boolean);
  return (
    <p className={styles["summary"]}>
      <span className="visually-hidden">{parts.join("，")}</span>
      <span aria-hidden>
        <WholeWords>{parts.join("  ")}</WholeWords>
      </span>
    </p>
  );
}
