import type { LatLng } from "../engine/geometry.ts";
import type { RouteStep } from "../engine/route.ts";

/** The view that leads a walk. Each has a channel of its own. */
export const walkNaviView = "walk_navi_view_v2";
export const walkNaviChannel = (viewId: number) => `${walkNaviView}_${viewId}`;

/** What the view can be told. */
export const walkNaviMethods = [
  "startNavigation",
  "stopNavigation",
  "recalculateRoute",
  "manualArrival",
  "readNaviInfoManual",
  "getGpsSignalStrength",
  "pauseSdkSound",
  "resumeSdkSound",
  "resetToUserLocation",
  "setMapTrackingMode",
] as const;

/** What the view is created with. */
export type WalkNaviParameters = {
  readonly startLat: number;
  readonly startLng: number;
  readonly endLat: number;
  readonly endLng: number;
  /** The view then walks by itself, and tells where it has got to. */
  readonly useEmulatorNavi: boolean;
  readonly emulatorNaviType: number;
  /** Kilometres an hour. */
  readonly emulatorNaviSpeed: number;
  /** "headingUp" turns the map with the walker; anything else keeps north on top. */
  readonly mapTrackingMode: string;
  /** Which of the ways that the map SDK offered was chosen. */
  readonly routeIndex: number;
  readonly destinationName: string;
  readonly destPoiId?: string;
};

export type WalkEnds = {
  readonly originLat: number;
  readonly originLng: number;
  readonly destLat: number;
  readonly destLng: number;
  readonly destPoiId?: string;
  readonly destinationName?: string;
};

/** What the view tells the app, by method name. */
export type WalkNaviReports = {
  onCalculateRouteSuccess: {
    readonly steps: readonly RouteStep[];
    readonly polyline: readonly { readonly lat: number; readonly lng: number }[];
    /** Metres. */
    readonly routeLength: number;
    /** Seconds. */
    readonly routeTime: number;
  };
  onCalculateRouteFailure: undefined;
  onNaviStarted: undefined;
  /** Off the way, the indexes are absent. */
  onNaviLocationUpdate: LatLng & {
    readonly heading: number;
    readonly speed: number;
    readonly segmentIndex?: number;
    readonly linkIndex?: number;
    /** The last point of the link that was passed. */
    readonly pointIndex?: number;
    readonly isMatchNaviPath: boolean;
  };
  onNaviInfoUpdate: {
    readonly routeRemainDistance: number;
    readonly routeRemainTime: number;
    readonly segmentRemainDistance: number;
    readonly currentSegmentIndex: number;
    readonly currentLinkIndex: number;
    readonly iconType: number;
    readonly iconTypeName: string;
    readonly currentRoadName: string;
    readonly nextRoadName: string;
  };
  onPlayNaviSound: { readonly text: string; readonly type: number };
  onArrivedDestination: undefined;
  /** 1 is strong, 2 weak. */
  onGpsSignalUpdate: { readonly strength: number };
  onYawDetected: undefined;
  onEmulatorNaviEnded: undefined;
  onExternalLocationSet: LatLng;
};

export type TellWalkNavi = <Name extends keyof WalkNaviReports>(name: Name, values: WalkNaviReports[Name]) => void;
