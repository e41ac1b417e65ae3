import { useState, useSyncExternalStore } from "react";
import { Button } from "react-aria-components";
import { Icon } from "../../ui/icons/icon.tsx";
import { NativeMapView } from "../../ui/map/native-map-view.tsx";
import { describePlace } from "./place-text.ts";
import type { TravelBloc } from "./travel-bloc.ts";
import styles from "./travel-map.module.css";

/** The map with the user on it, and in words where that is. A position changes the words at most; the map moves by itself. */
export function TravelMap({ bloc }: { bloc: TravelBloc }) {
  const place = useSyncExternalStore(bloc.subscribe, () => describePlace(bloc.state));
  const hasLocation = useSyncExternalStore(bloc.subscribe, () => bloc.state.location !== undefined);
  return (
    <div className={styles["place"]}>
      {hasLocation && <MapOfSurroundings bloc={bloc} />}
      <p className={hasLocation ? styles["card"] : styles["cover"]}>{place}</p>
      <Button className={styles["reset"]!} aria-label="我的位置" onPress={() => bloc.add({ type: "TravelPlaceAsked" })}>
        <Icon name="location" />
      </Button>
    </div>
  );
}

/** Begins where the user was when it came. */
function MapOfSurroundings({ bloc }: { bloc: TravelBloc }) {
  const [start] = useState(bloc.state.location);
  return (
    <NativeMapView
      {...(start && { latitude: start.lat, longitude: start.lng })}
      onMapCreated={(viewId) => bloc.add({ type: "TravelMapViewCreated", viewId })}
      onMapLongPressed={(latitude, longitude) =>
        bloc.add({ type: "TravelMapLongPressed", at: { latitude, longitude } })
      }
    />
  );
}
