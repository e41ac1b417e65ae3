import { useEffect, useState, useSyncExternalStore } from "react";
import { useShown } from "../../../ui/behaviours/use-shown.ts";
import { OwnPlaceButton } from "../../../ui/map/map-button.tsx";
import { NativeMapView } from "../../../ui/map/native-map-view.tsx";
import { describePlace } from "../describe-place.ts";
import type { PositionComparison } from "./position-comparison.ts";
import type { TravelBloc } from "../travel-bloc.ts";
import styles from "./travel-map.module.css";

type TravelMapProps = { bloc: TravelBloc; comparison: PositionComparison };

/** The map with the user on it, and in words where that is. A position changes the words at most; the map moves by itself. */
export function TravelMap({ bloc, comparison }: TravelMapProps) {
  const place = useSyncExternalStore(bloc.subscribe, () => describePlace(bloc.state));
  const hasLocation = useSyncExternalStore(bloc.subscribe, () => bloc.state.location !== undefined);
  return (
    <div className={styles["place"]}>
      {hasLocation && <MapOfSurroundings bloc={bloc} comparison={comparison} />}
      <p className={hasLocation ? styles["card"] : styles["cover"]}>{place}</p>
      <div className={styles["reset"]}>
        <OwnPlaceButton onPress={() => bloc.add({ type: "TravelPlaceAsked" })} />
      </div>
    </div>
  );
}

/** Begins where the user was when it came. */
function MapOfSurroundings({ bloc, comparison }: TravelMapProps) {
  const [start] = useState(bloc.state.location);
  const [mapId, setMapId] = useState<number>();
  const shown = useShown();
  useEffect(() => {
    if (mapId !== undefined) return comparison.showOn(mapId, shown);
  }, [comparison, mapId, shown]);
  return (
    <NativeMapView
      {...(start && { latitude: start.lat, longitude: start.lng })}
      onMapCreated={(viewId) => {
        setMapId(viewId);
        bloc.add({ type: "TravelMapViewCreated", viewId });
      }}
      onMapLongPressed={(latitude, longitude) =>
        bloc.add({ type: "TravelMapLongPressed", at: { latitude, longitude } })
      }
    />
  );
}
