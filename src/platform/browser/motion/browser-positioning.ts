/*
 * Makes the app's position and heading sources from the browser's geolocation and orientation
 * events. Every position goes through fixOf, which dates it by the phone's clock and shifts its
 * coordinates; a watch then fills in missing movement from its own recent fixes.
 */
import { PlatformError } from "../../channels.ts";
import type { HeadingSource, PositionSource } from "../../map/sdk/position-source.ts";
import { fillInMovement, type TimedFix } from "./fill-in-movement.ts";
import { headingOf } from "./heading-of.ts";
import { toMapCoordinates } from "./map-coordinates.ts";
import { phoneTime } from "./phone-time.ts";

/**
 * Shared by single requests and watches, since a position's age is worked out from the last one
 * heard, whoever asked.
 */
const timeOf = phoneTime();

/** In the map SDK's coordinates. */
const fixOf = ({ coords, timestamp }: GeolocationPosition) =>
  toMapCoordinates<TimedFix>({
    latitude: coords.latitude,
    longitude: coords.longitude,
    accuracy: coords.accuracy,
    timestamp: timeOf(timestamp),
    ...(coords.altitude !== null && { altitude: coords.altitude }),
    ...(coords.speed !== null && { speed: coords.speed }),
    // Not a number while the phone rests.
    ...(Number.isFinite(coords.heading) && { bearing: coords.heading! }),
  });

/**
 * The index is the browser's error code, which counts from 1.
 */
const errorCodes = ["", "PERMISSION_DENIED", "POSITION_UNAVAILABLE", "TIMEOUT"];

export const browserPositions: PositionSource = {
  // Never rejects: a refusal, a timeout or a failed conversion all give undefined. A position up
  // to 2 seconds old will do.
  current: () =>
    new Promise((resolve) =>
      navigator.geolocation.getCurrentPosition(
        (position) => void fixOf(position).then(resolve, () => resolve(undefined)),
        () => resolve(undefined),
        { enableHighAccuracy: true, timeout: 9000, maximumAge: 2000 },
      ),
    ),
  watch: (hear, fail) => {
    const withMovement = fillInMovement();
    let isWatching = true;
    const tell = async (position: GeolocationPosition) => {
      const fix = await fixOf(position);
      // The conversion is asynchronous, so a position can still be under way when the watch ends;
      // it must not reach the listener then.
      if (isWatching) hear(withMovement(fix));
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
    // Without alpha there is no direction to tell. The rest is thinned out to at most ten headings
    // a second.
    if (alpha === null || timeStamp - last < 100) return;
    last = timeStamp;
    listener(headingOf(alpha, beta ?? 0, gamma ?? 0));
  };
  // Only the absolute event counts alpha from north; the plain one may start from any direction.
  addEventListener("deviceorientationabsolute", hear as EventListener);
  return () => removeEventListener("deviceorientationabsolute", hear as EventListener);
};
