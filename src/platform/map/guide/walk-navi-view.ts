import type { MethodChannels, NativeMethods } from "../../channels.ts";
import { haversine, type LatLng } from "../engine/geometry.ts";
import type { MapCalls } from "../engine/map-worker.ts";
import type { Route } from "../engine/route.ts";
import type { MapFaults } from "../sdk/map-faults.ts";
import type { Fix, PositionSource } from "../sdk/position-source.ts";
import type { LateMapView } from "../view/late-map-view.ts";
import type { MapRecord } from "../view/map-record.ts";
import type { MapViews } from "../view/map-views.ts";
import { WalkingPhone } from "../walk/walking-phone.ts";
import { GuidedWalk } from "./guided-walk.ts";
import {
  type TellWalkNavi,
  type WalkEnds,
  walkNaviChannel,
  type walkNaviMethods,
  type WalkNaviParameters,
} from "./walk-navi-channel.ts";

const zoom = 18;
/** In metres: a map whose middle is further from where it was put has been moved by hand, and stays there. */
const touched = 1;
/** As many ways as the app chose from. */
const offered = 3;

export type WalkNaviSurroundings = {
  readonly channels: MethodChannels;
  readonly map: Pick<MapCalls, "routes">;
  readonly maps: Pick<MapViews, "draw">;
  readonly positions: PositionSource;
  /** "planWalk" stands for each search of a way, and each command for itself. */
  readonly faults: MapFaults;
};

/** A map that leads one walk after the other, and tells of it on a channel of its own. */
export class WalkNaviView {
  private readonly record: MapRecord;
  private readonly map: LateMapView;
  private middle: LatLng;
  private trackingMode: string;
  private isMuted = false;
  private walk: GuidedWalk | undefined;
  /** A walker who is only played, and stands wherever the map was tapped last. */
  private emulator: WalkingPhone | undefined;

  constructor(
    private readonly id: number,
    private readonly parameters: WalkNaviParameters,
    element: HTMLElement,
    private readonly surroundings: WalkNaviSurroundings,
  ) {
    const { startLat, startLng, endLat, endLng, destinationName: title } = parameters;
    this.middle = { latitude: startLat, longitude: startLng };
    const goal = { latitude: endLat, longitude: endLng, title, isStation: false, isTerminal: false };
    this.record = { id, centre: this.middle, zoom, type: 0, markers: [goal], line: [], calls: [] };
    this.map = surroundings.maps.draw(this.record, element, {
      shown: () => {},
      tapped: (at) => this.emulator?.moveTo(at),
    });
    this.trackingMode = parameters.mapTrackingMode;
  }

  answer(name: (typeof walkNaviMethods)[number], args: never) {
    this.record.calls.push(name);
    return this.surroundings.faults.answer(name, () => this.methods[name](args));
  }

  close() {
    this.walk?.end();
    this.map.close();
  }

  private readonly methods: Record<(typeof walkNaviMethods)[number], NativeMethods[string]> = {
    startNavigation: (ends: WalkEnds) => {
      this.walk?.end();
      this.walk = this.prepare(ends);
      this.walk.guide.isMuted = this.isMuted;
      this.walk.begin();
      return true;
    },
    stopNavigation: () => {
      this.walk?.end();
      this.walk = undefined;
    },
    recalculateRoute: () => this.walk?.recalculate(),
    manualArrival: () => this.walk?.guide.arrive(),
    readNaviInfoManual: () => this.walk?.guide.readAloud(),
    getGpsSignalStrength: () => this.walk?.guide.strength ?? null,
    pauseSdkSound: () => this.mute(true),
    resumeSdkSound: () => this.mute(false),
    resetToUserLocation: () => this.look(),
    setMapTrackingMode: ({ mode }: { mode: string }) => {
      this.trackingMode = mode;
      this.look();
    },
  };

  private mute(isMuted: boolean) {
    this.isMuted = isMuted;
    if (this.walk) this.walk.guide.isMuted = isMuted;
  }

  private prepare({ originLat, originLng, destLat, destLng, destPoiId: placeId }: WalkEnds) {
    const { useEmulatorNavi, emulatorNaviType, emulatorNaviSpeed, routeIndex } = this.parameters;
    const from = { latitude: originLat, longitude: originLng };
    const to = { latitude: destLat, longitude: destLng };
    const emulator = useEmulatorNavi ? new WalkingPhone(from) : undefined;
    if (emulator) emulator.speed = emulatorNaviSpeed;
    const walksByItself = emulatorNaviType !== 0;
    this.emulator = walksByItself ? undefined : emulator;
    const { map, faults, positions } = this.surroundings;
    return new GuidedWalk(from, {
      positions: emulator?.positions ?? positions,
      plan: async (place, isFirst) => {
        const wish = { most: isFirst ? offered : 1, fromHere: true, ...(placeId && { placeId }) };
        const routes = (await faults.answer("planWalk", () => map.routes(place, to, wish))) as Route[] | null;
        return routes?.[isFirst ? routeIndex : 0] ?? routes?.[0];
      },
      onRoute: (route) => {
        this.record.line = route.polyline;
        this.map.redraw();
        if (walksByItself) emulator?.walk(route.polyline);
      },
      onFix: ({ latitude, longitude }) => {
        if (emulator) this.tell("onExternalLocationSet", { latitude, longitude });
      },
      tell: (name, values) => {
        if (name === "onNaviLocationUpdate") this.follow(values as Fix & { heading: number });
        this.tell(name, values);
        if (name === "onArrivedDestination" && emulator) this.tell("onEmulatorNaviEnded", undefined);
      },
    });
  }

  /** What the app makes of a report is no matter of the walk. */
  private readonly tell: TellWalkNavi = (name, values) => {
    const answer = async () => this.surroundings.channels.callApp(walkNaviChannel(this.id), name, values);
    answer().catch(reportError);
  };

  private follow({ latitude, longitude, heading }: Fix & { heading: number }) {
    this.record.own = { latitude, longitude, heading };
    if (haversine(this.record.centre ?? this.middle, this.middle) < touched) this.look();
    else this.map.redraw();
  }

  /** Puts the walker into the map's middle. */
  private look() {
    const { own } = this.record;
    if (!own) return;
    this.middle = own;
    this.map.look(own, this.record.zoom, false, this.trackingMode === "headingUp" ? own.heading : 0);
  }
}
