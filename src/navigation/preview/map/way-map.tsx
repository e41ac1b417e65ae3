import { useEffect, useEffectEvent, useState } from "react";
import { OwnPlaceButton } from "../../../ui/map/map-button.tsx";
import type { NativeMapOperations } from "../../../ui/map/native-map-operations.ts";
import { NativeMapView } from "../../../ui/map/native-map-view.tsx";
import { drawWay, fitToWay } from "./draw-way.ts";
import { centreOf, type WayDrawing } from "./way-drawing.ts";
import styles from "./way-map.module.css";

type WayMapProps = {
  maps: NativeMapOperations;
  /** Once: markers can't be taken away again. Another way is another key. */
  draw: () => WayDrawing;
  label: string;
  hideSystemUserLocation?: boolean;
  onDrawn?: (viewId: number) => void;
  onCreated?: (viewId: number) => void;
  /** Somebody wants to know where they are. */
  onPlaceAsked: () => void;
};

/** A way on a map, with a button that brings it back into view and says where the user is. */
export function WayMap(props: WayMapProps) {
  const { maps, label, hideSystemUserLocation = false, onPlaceAsked } = props;
  const [drawing] = useState(props.draw);
  const [viewId, setViewId] = useState<number>();
  const tellDrawn = useEffectEvent((id: number) => props.onDrawn?.(id));
  useEffect(() => {
    if (viewId === undefined) return;
    const life = new AbortController();
    void drawWay(maps, viewId, drawing, life.signal).then(() => life.signal.aborted || tellDrawn(viewId));
    return () => life.abort();
  }, [maps, viewId, drawing]);
  const showAll = () => {
    if (viewId !== undefined) void fitToWay(maps, viewId, drawing, true);
    onPlaceAsked();
  };
  return (
    <div className={styles["map"]}>
      <NativeMapView
        {...centreOf(drawing)}
        label={label}
        hideSystemUserLocation={hideSystemUserLocation}
        onMapCreated={(id) => {
          props.onCreated?.(id);
          setViewId(id);
        }}
      />
      <div className={styles["place"]}>
        <OwnPlaceButton onPress={showAll} />
      </div>
    </div>
  );
}
