import gcoord from "gcoord";
import type { HeadingSource, Position, PositionSource } from "../../map/map-channel.ts";

/** The browser's fixes are WGS-84; the app counts in the map SDK's shifted coordinates. */
function toMapCoordinates({ coords }: GeolocationPosition): Position {
  const [longitude, latitude] = gcoord.transform([coords.longitude, coords.latitude], gcoord.WGS84, gcoord.GCJ02);
  return { latitude, longitude, accuracy: coords.accuracy };
}

export const browserPositions: PositionSource = {
  current: () =>
    new Promise((resolve) =>
      navigator.geolocation.getCurrentPosition(
        (position) => resolve(toMapCoordinates(position)),
        () => resolve(undefined),
        { enableHighAccuracy: true, timeout: 9000, maximumAge: 2000 },
      ),
    ),
  watch: (listener) => {
    const watch = navigator.geolocation.watchPosition((position) => listener(toMapCoordinates(position)), null, {
      enableHighAccuracy: true,
    });
    return () => navigator.geolocation.clearWatch(watch);
  },
};

export const browserHeadings: HeadingSource = (listener) => {
  let last = 0;
  const hear = (event: DeviceOrientationEvent) => {
    if (event.alpha === null || event.timeStamp - last < 100) return;
    last = event.timeStamp;
    listener((360 - event.alpha) % 360);
  };
  addEventListener("deviceorientationabsolute", hear as EventListener);
  return () => removeEventListener("deviceorientationabsolute", hear as EventListener);
};
