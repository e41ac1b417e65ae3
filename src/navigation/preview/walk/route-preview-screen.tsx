import { ToggleButton } from "react-aria-components";
import type { RouteInfo } from "../../../positioning/map-sdk/route-info.ts";
import { formatDurationText, formatRouteDistance } from "../../../positioning/spoken-measures.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import { Icon, type IconName } from "../../../ui/icons/icon.tsx";
import { NativeMapView } from "../../../ui/map/native-map-view.tsx";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import { WholeWords } from "../../../ui/pieces/whole-words.tsx";
import type { StepFacility } from "../../guidance/journey/step.ts";
import { sideOf } from "../../guidance/way/turn-direction.ts";
import { walkingFeatureTexts } from "../../routes/route-texts.ts";
import type { PreviewedWalk } from "../preview-route.ts";
import type { PreviewServices } from "../preview-services.ts";
import { SetOutButton } from "../set-out-button.tsx";
import { useTapFeedback } from "../../routes/use-tap-feedback.ts";
import { startItem, summaryItem } from "./preview-item.ts";
import type { PreviewSegment } from "./preview-segment.ts";
import { RoutePreviewBloc } from "./route-preview-bloc.ts";
import styles from "./route-preview-screen.module.css";
import { passagesOf, rowLabel } from "./row-texts.ts";

type RoutePreviewScreenProps = PageProps<PreviewedWalk> & { services: PreviewServices };

/** A walk to learn by heart: row by row, with its place on the map, before the first step. */
export function RoutePreviewScreen({ args: { route, journey }, services }: RoutePreviewScreenProps) {
  const bloc = useBloc(() => new RoutePreviewBloc(route, journey, services.maps));
  const { selectedItem } = useBlocState(bloc);
  const { segments, firstDirection } = bloc.preview;
  const giveFeedback = useTapFeedback();
  const [start] = route.polyline;
  const row = (item: number) => ({
    isSelected: item === selectedItem,
    onSelect: () => {
      giveFeedback();
      bloc.add({ type: "itemSelected", item });
    },
  });
  const setOut = `从${route.originName}${firstDirection && `向${firstDirection}`}出发`;
  return (
    <ScreenFrame title="路线详情" footer={<SetOutButton journey={journey} services={services} />}>
      <div className={styles["map"]}>
        <NativeMapView
          {...start}
          label="路线预览地图"
          onMapCreated={(viewId) => bloc.add({ type: "mapCreated", viewId })}
        />
      </div>
      <Row {...row(summaryItem)} label={summaryOf(route)} mark={<Icon name="walk" />} />
      <ul>
        <li>
          <Row {...row(startItem)} label={setOut} mark={<b className={styles["start"]}>起</b>} />
        </li>
        {segments.map((segment, i) => (
          <li key={i}>
            <Row {...row(i)} label={rowLabel(segment)} mark={<SegmentIcon segment={segment} />} />
          </li>
        ))}
        <li>
          <Row
            {...row(segments.length)}
            label={`到达 ${route.destination}`}
            mark={<b className={styles["end"]}>终</b>}
          />
        </li>
      </ul>
    </ScreenFrame>
  );
}

const summaryOf = (route: RouteInfo) =>
  [
    formatRouteDistance(route.distance),
    `预计${formatDurationText(route.duration)}`,
    ...walkingFeatureTexts(route),
  ].join("，");

type RowProps = { label: string; mark: React.ReactNode; isSelected: boolean; onSelect: () => void };

/** The same place can be looked at again: a second press isn't one too many. */
const Row = ({ label, mark, isSelected, onSelect }: RowProps) => (
  <ToggleButton className={styles["row"]!} isSelected={isSelected} onChange={onSelect}>
    <span aria-hidden className={styles["mark"]}>
      {mark}
    </span>
    <span className={styles["text"]}>
      <WholeWords atAnySize>{label}</WholeWords>
    </span>
  </ToggleButton>
);

const facilityIcons: Readonly<Record<StepFacility, IconName>> = {
  unknown: "info",
  crosswalk: "traffic-light",
  overpass: "bridge",
  underpass: "bridge",
  stairs: "stairs",
  escalator: "stairs",
  elevator: "elevator",
  building: "location",
  subway: "subway",
  trafficLight: "traffic-light",
};

function SegmentIcon({ segment }: { segment: PreviewSegment }) {
  const { facility = passagesOf(segment).name ? "crosswalk" : undefined, endTurn } = segment;
  const side = sideOf(endTurn);
  if (!facility) return <Icon name={side === 0 ? "straight" : side < 0 ? "turn-left" : "turn-right"} />;
  return (
    <span className={styles["facility"]}>
      <Icon name={facilityIcons[facility]} />
    </span>
  );
}
