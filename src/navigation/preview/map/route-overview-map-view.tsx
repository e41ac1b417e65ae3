import { useEffect, useState } from "react";
import { print } from "../../../core/print.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import { ownPlace } from "../../../positioning/own-place.ts";
import type { Segment } from "../../guidance/journey/journey.ts";
import { lineText } from "../../routes/transit-line.ts";
import { isRide } from "../ride/ride-lines.ts";
import { showUserOnMap, type UserOnMapServices } from "./user-on-map.ts";
import { drawingOfLegs } from "./way-drawing.ts";
import { WayMap } from "./way-map.tsx";

type RouteOverviewMapViewProps = {
  services: UserOnMapServices;
  /** One leg of a journey, or all of them, each ride on the line that is taken. Others are another key. */
  legs: readonly Segment[];
  startTitle?: string;
  endTitle: string;
  /** The map follows it; without one it shows the whole way, and the user wherever they are. */
  currentPosition?: LatLng;
  heading?: number;
  zoom?: number;
  /** Says where the user is. */
  onPlaceAsked: () => void;
};

/** A journey's way on a map, with the user on it. */
export function RouteOverviewMapView(props: RouteOverviewMapViewProps) {
  const { services, legs, startTitle = ownPlace, endTitle, onPlaceAsked } = props;
  const { currentPosition, heading = 0, zoom = 18 } = props;
  const { latitude, longitude } = currentPosition ?? {};
  const [viewId, setViewId] = useState<number>();
  useEffect(() => {
    if (viewId === undefined) return;
    if (latitude === undefined || longitude === undefined) return showUserOnMap(services, viewId);
    void services.maps.setCenter(viewId, { latitude, longitude }, zoom);
    void services.maps.addUserMarker(viewId, { latitude, longitude }, heading);
  }, [services, viewId, latitude, longitude, heading, zoom]);
  return (
    <WayMap
      maps={services.maps}
      draw={() => drawingOfLegs(legs, startTitle, endTitle)}
      label={labelOf(legs)}
      hideSystemUserLocation
      onCreated={(id) => print(`RouteOverviewMapView: 地图已创建 viewId=${id}`)}
      onDrawn={setViewId}
      onPlaceAsked={onPlaceAsked}
    />
  );
}

function labelOf([leg, ...more]: readonly Segment[]) {
  if (!leg || more.length > 0) return "路线地图";
  if (!isRide(leg)) return "步行路线地图";
  const { type, lineName: name, departureStop, arrivalStop } = leg.transit;
  return `${lineText({ name, type })}路线地图，${departureStop.name}上车，${arrivalStop.name}下车`;
}
