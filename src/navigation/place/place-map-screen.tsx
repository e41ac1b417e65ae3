import type { NativeMapOperations } from "../../ui/map/native-map-operations.ts";
import { NativeMapView } from "../../ui/map/native-map-view.tsx";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import styles from "./place-map-screen.module.css";

type PlaceMapScreenProps = PageProps<{ name: string; latitude: number; longitude: number }> & {
  maps: NativeMapOperations;
};

/** One place on a map as large as the screen. */
export function PlaceMapScreen({ args: { name, ...at }, maps }: PlaceMapScreenProps) {
  const mark = async (viewId: number) => {
    await maps.setCenter(viewId, at);
    await maps.addMarker(viewId, at, name);
  };
  return (
    <ScreenFrame title={name}>
      <div className={styles["map"]}>
        <NativeMapView {...at} label={`${name}的地图`} onMapCreated={(viewId) => void mark(viewId)} />
      </div>
    </ScreenFrame>
  );
}
