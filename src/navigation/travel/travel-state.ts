import type { PlatformError } from "../../platform/channels.ts";
import type { LatLng } from "../../positioning/map-sdk/lat-lng.ts";
import type { LocationData } from "../../positioning/map-sdk/location-data.ts";

export type TravelState = {
  /** The latest position, with its address when that is known. */
  readonly location?: LocationData;
  /** The position is that of the present moment: only then its address is where the user is. */
  readonly isLive: boolean;
  readonly isLocating: boolean;
  /** Nobody has known its address so far. */
  readonly isNameless: boolean;
  /** Why no positions come, in words. */
  readonly trouble: string;
  readonly mapViewId?: number;
  /** What was understood last, for two seconds. */
  readonly voiceText: string;
  readonly permissionMissing: boolean;
  /** The user has been asked for just this. */
  readonly permissionPrompted: boolean;
  /** The user comes from the page that has told them what is missing. */
  readonly hasJustRefused: boolean;
  readonly missingPermissions: readonly string[];
};

export const initialTravelState: TravelState = {
  isLive: false,
  isLocating: true,
  isNameless: false,
  trouble: "",
  voiceText: "",
  permissionMissing: false,
  permissionPrompted: false,
  hasJustRefused: false,
  missingPermissions: [],
};

export type TravelEvent =
  | { type: "TravelStarted" }
  | { type: "TravelPermissionsRechecked" }
  /** The app is in front and the tab chosen, or not any more. */
  | { type: "TravelActivationChanged"; isActive: boolean }
  | { type: "TravelLocationUpdated"; location: LocationData; isLive: boolean }
  | { type: "TravelLocationFailed"; trouble: PlatformError }
  /** The user asks where they are. */
  | { type: "TravelPlaceAsked" }
  /** Somebody else answers that, or has done so. */
  | { type: "TravelPlaceTold" }
  | { type: "TravelMapViewCreated"; viewId: number }
  | { type: "TravelMapLongPressed"; at: LatLng }
  | { type: "TravelVoiceTextRecognized"; text: string };
