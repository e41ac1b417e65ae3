import { print } from "../../../core/print.ts";
import { useBloc, useBlocState } from "../../../ui/behaviours/use-bloc.ts";
import type { PageProps } from "../../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../../ui/pieces/screen-frame.tsx";
import type { TransitLineOption } from "../../guidance/journey/transit-info.ts";
import type { ShownSegment } from "../preview-route.ts";
import type { PreviewServices } from "../preview-services.ts";
import { LineStopsBloc, shownLine } from "../ride/line-stops-bloc.ts";
import { isRide, rideTitle, type Ride } from "../ride/ride-lines.ts";
import styles from "./transit-segment-map-screen.module.css";
import { usePlaceAnswer } from "./use-place-answer.ts";
import { drawingOfRide, drawingOfWalk, type WayDrawing } from "./way-drawing.ts";
import { WayMap } from "./way-map.tsx";

type SegmentMapScreenProps = PageProps<ShownSegment> & { services: PreviewServices };

/** One leg of a way on a map as large as the screen. */
export function TransitSegmentMapScreen({ args, services }: SegmentMapScreenProps) {
  const { segment, startsAtOrigin, originTitle = "起点", fromName } = args;
  if (isRide(segment)) return <RideMapScreen ride={segment} services={services} />;
  const title = startsAtOrigin || !fromName ? "步行" : `从${fromName}出发`;
  const draw = () => drawingOfWalk(segment, startsAtOrigin ? originTitle : fromName || "起点", "终点");
  return (
    <ScreenFrame title={title}>
      <div className={styles["map"]}>
        <SegmentMap draw={draw} title={title} services={services} />
      </div>
    </ScreenFrame>
  );
}

function RideMapScreen({ ride, services }: { ride: Ride; services: PreviewServices }) {
  const bloc = useBloc(() => new LineStopsBloc(ride, 0, services.amap));
  const { line, isLoading } = shownLine(ride, useBlocState(bloc));
  return (
    <ScreenFrame title={rideTitle(ride, line)}>
      <div className={styles["map"]}>{!isLoading && <RideMap ride={ride} line={line} services={services} />}</div>
    </ScreenFrame>
  );
}

type RideMapProps = { ride: Ride; line: TransitLineOption; services: PreviewServices };

/** Comes once the stops are known. Another line needs another key. */
export const RideMap = ({ ride, line, services }: RideMapProps) => (
  <SegmentMap draw={() => drawingOfRide(line.polyline, line.stops)} title={rideTitle(ride, line)} services={services} />
);

type SegmentMapProps = { draw: () => WayDrawing; title: string; services: PreviewServices };

function SegmentMap({ draw, title, services }: SegmentMapProps) {
  const tellPlace = usePlaceAnswer(services);
  return (
    <WayMap
      maps={services.maps}
      draw={draw}
      label={`${title}地图`}
      onCreated={(viewId) => print(`TransitSegmentMapScreen: 地图视图已创建，ID: ${viewId}`)}
      onPlaceAsked={tellPlace}
    />
  );
}
