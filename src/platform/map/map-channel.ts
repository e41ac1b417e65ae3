import type { MethodChannels } from "../channels.ts";

export type Position = { latitude: number; longitude: number; accuracy?: number; address?: string };

export type PositionSource = {
  /** In the map SDK's coordinates (GCJ-02); none when the position can't be known. */
  current(): Promise<Position | undefined>;
  watch(listener: (position: Position) => void): () => void;
};

export type HeadingSource = (listener: (heading: number) => void) => () => void;

/** Answers the positioning half of the map SDK's channel. */
export function provideMapChannel(channels: MethodChannels, positions: PositionSource, headings: HeadingSource) {
  let send: ((event: unknown) => void) | undefined;
  let heading: Record<string, unknown> | undefined;
  let stopLocation: (() => void) | undefined;
  let stopCompass: (() => void) | undefined;

  channels.provideEvents("amap_native_events", (tell) => {
    send = tell;
    return () => (send = undefined);
  });
  channels.provide("amap_native", {
    initialize: () => true,
    getOnceLocation: async () => {
      const position = await positions.current();
      return position ? locationMap(position) : null;
    },
    startLocation: () => {
      stopLocation ??= positions.watch((position) => send?.({ type: "location", ...locationMap(position) }));
      return true;
    },
    stopLocation: () => {
      stopLocation?.();
      stopLocation = undefined;
      return true;
    },
    startCompassUpdates: () => {
      stopCompass ??= headings((degrees) => {
        heading = headingMap(degrees);
        send?.({ type: "heading", ...heading });
      });
      return true;
    },
    stopCompassUpdates: () => {
      stopCompass?.();
      stopCompass = undefined;
      return true;
    },
    getCompassHeading: () => heading ?? null,
    enableBackgroundLocation: () => null,
    disableBackgroundLocation: () => null,
    setMapAccessibility: () => null,
  });
}

const locationMap = ({ latitude, longitude, accuracy = 10, address }: Position) => ({
  latitude,
  longitude,
  accuracy,
  ...(address && { address }),
  timestamp: Date.now(),
});

const headingMap = (degrees: number) => ({
  magneticHeading: degrees,
  trueHeading: degrees,
  headingAccuracy: 5,
  accuracyLevel: "high",
  timestamp: Date.now(),
});
