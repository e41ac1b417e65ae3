import { PlatformError } from "../../channels.ts";
import type { HeadingSource, PositionSource } from "../../map/sdk/position-source.ts";
import { fillInMovement, type TimedFix } from "./fill-in-movement.ts";
import { headingOf } from "./heading-of.ts";

type Shift = typeof import("gcoord").default;
/** Loads with the first position: the first screen needs none. */
const loadShift = async (): Promise<Shift> => (await import("gcoord")).default;

/** The browser's fixes are WGS-84; the app counts in the map SDK's shifted coordinates. */
function fixOf(gcoord: Shift, { coords, timestamp }: GeolocationPosition): TimedFix {
  const [longitude, latitude] = gcoord.transform([coords.longitude, coords.latitude], gcoord.WGS84, gcoord.GCJ02);
  return {
    latitude,
    longitude,
    accuracy: coords.accuracy,
    timestamp,
    ...(coords.altitude !== null && { altitude: coords.altitude }),
    ...(coords.speed !== null && { speed: coords.speed }),
    // Not a number while the phone rests.
    ...(Number.isFinite(coords.heading) && { bearing: coords.heading! }),
  };
}

const errorCodes = ["", "PERMISSION_DENIED", "POSITION_UNAVAILABLE", "TIMEOUT"];

export const browserPositions: PositionSource = {
  current: () =>
    new Promise((resolve) =>
      navigator.geolocation.getCurrentPosition(
        (position) =>
          void loadShift().then(
            (shift) => resolve(fixOf(shift, position)),
            () => resolve(undefined),
          ),
        () => resolve(undefined),
        { enableHighAccuracy: true, timeout: 9000, maximumAge: 2000 },
      ),
    ),
  watch: (hear, fail) => {
    const withMovement = fillInMovement();
    let isWatching = true;
    const tell = async (position: GeolocationPosition) => {
      const shift = await loadShift();
      if (isWatching) hear(withMovement(fixOf(shift, position)));
    };
    const watch = navigator.geolocation.watchPosition(
      (position) => void tell(position).catch(() => fail?.(new PlatformError("POSITION_UNAVAILABLE", "gcoord"))),
      ({ code, message }) => fail?.(new PlatformError(errorCodes[code] ?? "", message)),
      { enableHighAccuracy: true },
    );
    return () => {
      isWatching = false;
      navigator.geolocation.clearWatch(watch);
    };
  },
};

export const browserHeadings: HeadingSource = (listener) => {
  let last = 0;
  const hear = (event: DeviceOrientationEvent) => {
    const { alpha, beta, gamma, timeStamp } = event;
    if (alpha === null || timeStamp - last < 100) return;
    last = timeStamp;
    listener(headingOf(alpha, beta ?? 0, gamma ?? 0));
  };
  addEventListener("deviceorientationabsolute", hear as EventListener);
  return () => removeEventListener("deviceorientationabsolute", hear as EventListener);
};
