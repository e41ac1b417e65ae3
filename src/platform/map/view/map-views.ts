import type { MethodChannels, NativeMethods } from "../../channels.ts";
import type { NativeViews } from "../../native-views.ts";
import type { LatLng } from "../engine/geometry.ts";
import { fetchMap } from "../engine/fetch-map.ts";
import type { Fix, PositionSource } from "../sdk/position-source.ts";
import type { MapMarker, MapRecord } from "./map-record.ts";
import { LateMapView } from "./late-map-view.ts";
import type { MapScene } from "./map-scene.ts";
import type { MapView } from "./map-view.ts";

export type MapViewParameters = Partial<LatLng> & {
  readonly zoom?: number;
  readonly isNavigationMode?: boolean;
  readonly hideSystemUserLocation?: boolean;
};

type NewMarker = Pick<MapMarker, "latitude" | "longitude" | "title"> & Partial<MapMarker>;

/** The map SDK's own views, each with a channel of its own: "amap_native_view_" and its id. */
export class MapViews {
  private readonly records = new Map<number, MapRecord>();
  private scene: Promise<MapScene> | undefined;

  constructor(
    private readonly channels: MethodChannels,
    private readonly mapFile: string,
    private readonly positions: PositionSource,
  ) {}

  provide(views: NativeViews) {
    views.provide("amap_native_view", this.open);
  }

  /** What a map holds that is there now. */
  record(id: number) {
    return this.records.get(id);
  }

  get ids() {
    return [...this.records.keys()];
  }

  /** The map's channel answers at once; what draws it loads meanwhile. */
  private readonly open = (id: number, parameters: MapViewParameters, element: HTMLElement) => {
    const { latitude, longitude, zoom = 16, hideSystemUserLocation } = parameters;
    const channel = `amap_native_view_${id}`;
    const record: MapRecord = { id, zoom, type: 0, markers: [], line: [], calls: [] };
    if (latitude !== undefined && longitude !== undefined) record.centre = { latitude, longitude };

    let stopPositions: (() => void) | undefined;
    const hearFix = (fix: Fix) => {
      const own = { latitude: fix.latitude, longitude: fix.longitude, heading: fix.bearing };
      const { own: last } = record;
      const isSame =
        last?.latitude === own.latitude && last.longitude === own.longitude && last.heading === own.heading;
      if (isSame) return;
      if (!hideSystemUserLocation) record.own = own;
      // A map that was told no place shows where its user is.
      if (!record.centre && !record.fit) map.look(own, record.zoom);
      map.redraw();
    };
    const map = this.draw(record, element, {
      shown: (isShown) => {
        stopPositions?.();
        stopPositions = isShown ? this.positions.watch(hearFix) : undefined;
      },
      pressed: (at) => void this.channels.callApp(channel, "onMapLongPressed", at),
    });
    const endCalls = this.channels.provide(
      channel,
      viewMethods(record, map, () => this.positions.current()),
    );
    return () => {
      stopPositions?.();
      map.close();
      endCalls();
    };
  };

  /** A map that shows what its record holds, whatever it is part of. Its record is found here until it is closed. */
  draw(record: MapRecord, element: HTMLElement, tell: ConstructorParameters<typeof MapView>[3]) {
    this.records.set(record.id, record);
    return new LateMapView(
      record,
      async () => {
        const { MapView } = await import("./map-view.ts");
        return new MapView(element, record, this.loadScene(), tell);
      },
      () => this.records.delete(record.id),
    );
  }

  /** One for all views; after a failure the next view tries again. */
  private async loadScene() {
    this.scene ??= Promise.all([import("./map-scene.ts"), fetchMap(this.mapFile)]).then(([{ sceneOf }, file]) =>
      sceneOf(file),
    );
    this.scene.catch(() => (this.scene = undefined));
    return this.scene;
  }
}

function viewMethods(record: MapRecord, view: LateMapView, findOwn: () => Promise<Fix | undefined>): NativeMethods {
  /** Changes what the map holds, and draws it. */
  const change =
    <Args>(act: (args: Args) => void, anew = false) =>
    (args: Args) => {
      act(args);
      view.redraw(anew);
      return true;
    };
  const methods: NativeMethods = {
    addMarker: change(({ latitude, longitude, title, isStation = false, isTerminal = false }: NewMarker) => {
      record.markers.push({ latitude, longitude, title, isStation, isTerminal });
    }),
    setCenter: change(({ latitude, longitude, zoom = 16 }: LatLng & { zoom?: number }) => {
      view.look({ latitude, longitude }, zoom);
    }),
    setMapType: change(({ type }: { type: number }) => (record.type = type), true),
    addUserMarker: change(({ latitude, longitude, heading }: LatLng & { heading: number }) => {
      record.user = { latitude, longitude, heading };
    }),
    fitMapToPoints: change(
      ({ points, padding = 50, animated = true }: { points: LatLng[]; padding?: number; animated?: boolean }) => {
        if (points.length === 0) return;
        view.fit(points, padding, animated);
      },
    ),
    drawPolyline: change(({ points }: { points: LatLng[] }) => (record.line = points)),
    addFusionMarker: change(({ latitude, longitude, heading }: LatLng & { heading: number }) => {
      record.fusion = { latitude, longitude, heading };
    }),
    removeFusionMarker: change(() => delete record.fusion),
    resetToUserLocation: async () => {
      const own = record.own ?? (await findOwn());
      if (own) view.look({ latitude: own.latitude, longitude: own.longitude }, record.zoom, true);
      return own !== undefined;
    },
  };
  return Object.fromEntries(
    Object.entries(methods).map(([name, method]) => [
      name,
      (args: never) => {
        record.calls.push(name);
        return method(args);
      },
    ]),
  );
}
