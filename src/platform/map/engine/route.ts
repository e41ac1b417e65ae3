import type { LatLng } from "./geometry.ts";

export type RouteLink = {
  length: number;
  coordinates: { lat: number; lng: number }[];
  roadName: string;
  hasTrafficLight: boolean;
  formWay: number;
  /** Of the street that it runs along, in metres: the line runs in its middle. */
  width: number;
};
export type RouteStep = {
  instruction: string;
  orientation: string;
  road: string;
  distance: number;
  duration: number;
  action: string;
  assistantAction: string;
  iconType: number;
  polyline: LatLng[];
  links: RouteLink[];
};
export type Route = {
  distance: number;
  duration: number;
  trafficLightCount: number;
  turnCount: number;
  crosswalkCount: number;
  flyoverCount: number;
  underpassCount: number;
  stairCount: number;
  escalatorCount: number;
  elevatorCount: number;
  steps: RouteStep[];
  polyline: LatLng[];
};
