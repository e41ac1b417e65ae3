import { useEffect, useEffectEvent, useRef } from "react";
import { Group } from "react-aria-components";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { useUi } from "../pages/page-context.ts";
import { mapChannel } from "./native-map-operations.ts";
import styles from "./native-map-view.module.css";
import { useQuietScreen } from "./use-quiet-screen.ts";

type NativeMapViewProps = {
  /** The map is there, and does what it is told under this id. */
  onMapCreated: (viewId: number) => void;
  latitude?: number;
  longitude?: number;
  zoom?: number;
  isNavigationMode?: boolean;
  /** For maps that show the user by a marker of their own. */
  hideSystemUserLocation?: boolean;
  onMapLongPressed?: (latitude: number, longitude: number) => void;
  /** What a screen reader calls it. */
  label?: string;
};

/**
 * A map on a page. It keeps its native view as long as it stands there, whatever its props become: another way or line is
 * another key.
 */
export function NativeMapView({
  onMapCreated,
  latitude,
  longitude,
  zoom = 16,
  isNavigationMode = false,
  hideSystemUserLocation = false,
  onMapLongPressed,
  label = "地图",
}: NativeMapViewProps) {
  const { platform } = useUi();
  const place = useRef<HTMLDivElement>(null);
  const isReady = useQuietScreen();

  const show = useEffectEvent((element: HTMLElement) => {
    const parameters = {
      ...(latitude !== undefined && { latitude }),
      ...(longitude !== undefined && { longitude }),
      zoom,
      isNavigationMode,
      ...(hideSystemUserLocation && { hideSystemUserLocation }),
    };
    return platform.views.show("amap_native_view", parameters, element);
  });
  const hear = useEffectEvent((method: string, args: unknown) => {
    if (method !== "onMapLongPressed" || typeof args !== "object" || !args) return;
    const at = args as { latitude?: unknown; longitude?: unknown };
    if (typeof at.latitude === "number" && typeof at.longitude === "number") {
      onMapLongPressed?.(at.latitude, at.longitude);
    }
  });
  const tellCreated = useEffectEvent((viewId: number) => onMapCreated(viewId));

  useEffect(() => {
    if (!isReady) return;
    try {
      const { id, remove } = show(place.current!);
      const endCalls = platform.channels.handle(mapChannel(id), (method, args) => hear(method, args));
      tellCreated(id);
      return () => {
        endCalls();
        remove();
      };
    } catch (error) {
      print(() => `NativeMapView: 地图创建失败 - ${printed(error)}`);
    }
  }, [isReady, platform]);

  return <Group ref={place} aria-label={label} className={styles["map"]!} />;
}
