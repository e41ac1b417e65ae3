import type { LatLng } from "../engine/geometry.ts";
import type { MapRecord } from "./map-record.ts";
import type { MapView } from "./map-view.ts";

/** A map that can be told where to look before its drawing has loaded. All else it finds in its record. */
export class LateMapView {
  private view: MapView | undefined;
  private isClosed = false;
  private aim: ((view: MapView) => void) | undefined;

  constructor(
    private readonly record: MapRecord,
    load: () => Promise<MapView>,
    private readonly closed: () => void,
  ) {
    load().then((view) => {
      if (this.isClosed) return view.close();
      this.view = view;
      this.aim?.(view);
    }, reportError);
  }

  /** `turn` is the direction that lies on top, in degrees from north. */
  look(at: LatLng, zoom: number, isAnimated = false, turn = 0) {
    const centre = { latitude: at.latitude, longitude: at.longitude };
    this.record.centre = centre;
    this.record.zoom = zoom;
    this.turnTo((view) => view.look(centre, zoom, isAnimated, turn));
  }

  fit(points: readonly LatLng[], padding: number, isAnimated: boolean) {
    this.record.fit = { points, padding };
    this.turnTo((view) => view.fit(points, padding, isAnimated));
  }

  redraw(anew = false) {
    this.view?.redraw(anew);
  }

  close() {
    this.isClosed = true;
    this.view?.close();
    this.closed();
  }

  private turnTo(aim: (view: MapView) => void) {
    if (this.view) aim(this.view);
    else this.aim = aim;
  }
}
