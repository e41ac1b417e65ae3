import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";

export type TransitType = "bus" | "subway" | "railway" | "brt" | "tram" | "ferry";

export type StopInfo = { readonly id: string; readonly name: string; readonly location: LatLng };

/** Another line that serves the same ride. */
export type TransitLineOption = {
  readonly name: string;
  readonly id: string;
  readonly type: TransitType;
  readonly distance: number;
  readonly duration: number;
  readonly viaCount: number;
  readonly departureName: string;
  readonly arrivalName: string;
  readonly terminalName?: string | undefined;
  readonly startTime?: string | undefined;
  readonly endTime?: string | undefined;
  readonly stops: readonly StopInfo[];
  readonly polyline: readonly LatLng[];
};

/** The ride of a journey's transit segment. */
export type TransitInfo = {
  readonly type: TransitType;
  readonly lineName: string;
  readonly direction: string;
  readonly departureStop: StopInfo;
  readonly arrivalStop: StopInfo;
  /** The stops passed on the way, in order. */
  readonly viaStops: readonly StopInfo[];
  readonly alternatives?: readonly TransitLineOption[] | undefined;
  readonly terminalName?: string | undefined;
  readonly startTime?: string | undefined;
  readonly endTime?: string | undefined;
  readonly entranceName?: string | undefined;
  readonly entranceLocation?: LatLng | undefined;
  readonly exitName?: string | undefined;
  readonly exitLocation?: LatLng | undefined;
};

export const printStop = ({ name }: StopInfo) => `StopInfo(${name})`;
export const printTransitInfo = ({ lineName, viaStops }: TransitInfo) =>
  `TransitInfo(${lineName}, ${viaStops.length} stops)`;
