import type { Channels } from "../../channels.ts";
import { integerIn, numberIn, reportValues, textIn } from "../../report-values.ts";
import { type WalkEnds, walkNaviChannel } from "./walk-navi-channel.ts";

type Values = Record<string, unknown>;

/**
 * The app's side of one view that leads a walk ("walk_navi_view_v2"): its commands, and what it reports. Without a view the
 * commands do nothing; a command that the view refuses fails for whoever gave it.
 */
export class WalkNaviController {
  onCalculateRouteSuccess?: (route: Values) => void;
  /** There is no way, or it couldn't be asked for. */
  onCalculateRouteFailure?: () => void;
  onPlayNaviSound?: (text: string, type: number) => void;
  onNaviInfoUpdate?: (info: Values) => void;
  onNaviLocationUpdate?: (
    latitude: number,
    longitude: number,
    heading: number,
    speed: number,
    segmentIndex?: number,
    linkIndex?: number,
    pointIndex?: number,
  ) => void;
  onArrivedDestination?: () => void;
  onGpsSignalUpdate?: (strength: number) => void;
  onExternalLocationSet?: (latitude: number, longitude: number) => void;

  private channel: string | undefined;
  private endCalls: (() => void) | undefined;

  constructor(
    private readonly channels: Channels,
    /** The app's print hook. */
    private readonly print: (line: () => string) => void,
  ) {}

  attachView(viewId: number) {
    this.releaseMethodChannel();
    this.channel = walkNaviChannel(viewId);
    this.endCalls = this.channels.handle(this.channel, this.handleNativeCall);
  }

  releaseMethodChannel() {
    this.endCalls?.();
    this.endCalls = undefined;
    this.channel = undefined;
  }

  async startNavigation({ destPoiId, destinationName, originLat, originLng, destLat, destLng }: WalkEnds) {
    const ends = { originLat, originLng, destLat, destLng };
    const started = await this.invoke("startNavigation", {
      ...ends,
      ...(destPoiId && { destPoiId }),
      ...(destinationName && { destinationName }),
    });
    return started === true;
  }

  stopNavigation = () => this.order("stopNavigation");
  recalculateRoute = () => this.order("recalculateRoute");
  manualArrival = () => this.order("manualArrival");
  resetToUserLocation = () => this.order("resetToUserLocation");
  pauseSdkSound = () => this.order("pauseSdkSound");
  resumeSdkSound = () => this.order("resumeSdkSound");
  readNaviInfoManual = () => this.order("readNaviInfoManual");
  setMapTrackingMode = (mode: string) => this.order("setMapTrackingMode", { mode });

  async getGpsSignalStrength() {
    const strength = await this.invoke("getGpsSignalStrength");
    return typeof strength === "number" ? Math.trunc(strength) : undefined;
  }

  /** Fails on values of a wrong kind, before any listener hears of them. */
  readonly handleNativeCall = (method: string, args: unknown) => {
    const values = reportValues(args);
    const real = (name: string) => numberIn(values, name) ?? 0;
    switch (method) {
      case "onCalculateRouteSuccess":
        this.onCalculateRouteSuccess?.({ ...values });
        break;
      case "onCalculateRouteFailure":
        this.onCalculateRouteFailure?.();
        break;
      case "onNaviInfoUpdate":
        this.onNaviInfoUpdate?.({ ...values });
        break;
      case "onPlayNaviSound":
        this.onPlayNaviSound?.(textIn(values, "text") ?? "", integerIn(values, "type") ?? 0);
        break;
      case "onNaviLocationUpdate": {
        const index = (name: string) => integerIn(values, name);
        const where = [real("latitude"), real("longitude"), real("heading"), real("speed")] as const;
        const place = [index("segmentIndex"), index("linkIndex"), index("pointIndex")] as const;
        this.print(() => {
          const raw = (name: string) => String((values[name] as number | boolean | undefined) ?? null);
          return (
            `WalkNaviController: onNaviLocationUpdate lat=${raw("latitude")} lng=${raw("longitude")} ` +
            `seg=${raw("segmentIndex")} link=${raw("linkIndex")} isMatchNaviPath=${raw("isMatchNaviPath")}`
          );
        });
        this.onNaviLocationUpdate?.(...where, ...place);
        break;
      }
      case "onArrivedDestination":
        this.onArrivedDestination?.();
        break;
      case "onGpsSignalUpdate":
        this.onGpsSignalUpdate?.(integerIn(values, "strength") ?? 0);
        break;
      case "onExternalLocationSet":
        this.onExternalLocationSet?.(real("latitude"), real("longitude"));
        break;
    }
  };

  private async order(method: string, args?: unknown): Promise<void> {
    await this.invoke(method, args);
  }

  private async invoke(method: string, args?: unknown) {
    return this.channel === undefined ? undefined : this.channels.invoke(this.channel, method, args);
  }
}
