import { Bloc, type Work } from "../../../core/bloc.ts";
import { print } from "../../../core/print.ts";
import { pause } from "../../../platform/waiting/pause.ts";
import type { RouteInfo } from "../../../positioning/map-sdk/route-info.ts";
import type { NativeMapOperations } from "../../../ui/map/native-map-operations.ts";
import type { Journey } from "../../guidance/journey/journey.ts";
import { sightOf, summaryItem } from "./preview-item.ts";
import { previewWalk, type WalkPreview } from "./walk-preview.ts";

export type RoutePreviewState = {
  readonly mapViewId?: number | undefined;
  /** The row whose place the map shows. */
  readonly selectedItem: number;
};

export type RoutePreviewEvent =
  { type: "mapCreated"; viewId: number } | { type: "itemSelected"; item: number } | { type: "mapDrawn" };

/** A map that has just been drawn doesn't know its size yet. */
const settling = 300;

/** One walk, row by row, and the map that shows the chosen row. */
export class RoutePreviewBloc extends Bloc<RoutePreviewEvent, RoutePreviewState> {
  /** Who swipes on quickly sees where they are, not where they were: a new choice ends the calls for the last one. */
  protected override readonly lanes = {
    itemSelected: { replaces: "sight" },
    mapDrawn: { replaces: "sight" },
  } as const;
  readonly preview: WalkPreview;

  constructor(
    readonly route: RouteInfo,
    journey: Journey,
    private readonly maps: NativeMapOperations,
  ) {
    super({ selectedItem: summaryItem });
    this.preview = previewWalk(route, journey);
  }

  protected async handle(event: RoutePreviewEvent, work: Work<RoutePreviewState>) {
    switch (event.type) {
      case "mapCreated":
        return this.draw(event.viewId, work);
      case "mapDrawn":
        await work.wait(pause(settling));
        return this.showItem(work);
      case "itemSelected":
        work.emit({ ...this.state, selectedItem: event.item });
        return this.showItem(work);
    }
  }

  private async draw(viewId: number, work: Work<RoutePreviewState>) {
    print(`RoutePreviewScreen: 地图视图已创建，ID: ${viewId}`);
    work.emit({ ...this.state, mapViewId: viewId });
    const { polyline, destination, destinationLocation } = this.route;
    const [start] = polyline;
    if (!start) return;
    const { selectedItem } = this.state;
    await work.wait(this.maps.drawPolyline(viewId, polyline));
    await work.wait(this.maps.addMarker(viewId, start, "起点"));
    await work.wait(this.maps.addMarker(viewId, destinationLocation, destination));
    // Who has chosen a row meanwhile sees it already.
    if (selectedItem === this.state.selectedItem) this.add({ type: "mapDrawn" });
  }

  private async showItem(work: Work<RoutePreviewState>) {
    const { mapViewId, selectedItem } = this.state;
    const { polyline } = this.route;
    if (mapViewId === undefined || polyline.length === 0) return;
    const sight = sightOf(selectedItem, this.route, this.preview.segments);
    if (!sight) {
      await work.wait(this.maps.fitMapToPoints(mapViewId, polyline));
      return;
    }
    await work.wait(this.maps.addUserMarker(mapViewId, sight.at, sight.heading));
    await work.wait(this.maps.setCenter(mapViewId, sight.at, sight.zoom));
  }
}
