import { mapStyleTypes, type MapStyleType } from "../../core/configuration/navigation-config.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Channels } from "../../platform/channels.ts";

type Point = { readonly latitude: number; readonly longitude: number };

export const mapChannel = (viewId: number) => `amap_native_view_${viewId}`;
const plain = ({ latitude, longitude }: Point) => ({ latitude, longitude });

/** Drives the maps on the pages by their ids. Nothing here fails: false says that the map didn't follow. */
export class NativeMapOperations {
  constructor(private readonly channels: Channels) {}

  /** Adds one; a map's markers stay as long as it does. */
  addMarker(viewId: number, at: Point, title: string, { isStation = false, isTerminal = false } = {}) {
    return this.send(viewId, "addMarker", { ...plain(at), title, isStation, isTerminal }, "添加标记点失败: ");
  }

  setCenter(viewId: number, at: Point, zoom = 16) {
    return this.send(viewId, "setCenter", { ...plain(at), zoom }, "设置地图中心点失败: ");
  }

  setMapType(viewId: number, type: MapStyleType) {
    return this.send(viewId, "setMapType", { type: mapStyleTypes[type].code }, "设置地图样式失败: ");
  }

  /** Brings the map back to where the user is. */
  resetToUserLocation(viewId: number) {
    return this.send(viewId, "resetToUserLocation", undefined, "TravelScreen: 复位地图失败 - ");
  }

  /** Moves the map's one marker for the user. */
  addUserMarker(viewId: number, at: Point, heading: number) {
    return this.send(viewId, "addUserMarker", { ...plain(at), heading }, "添加用户标记失败: ");
  }

  async fitMapToPoints(viewId: number, points: readonly Point[], { padding = 50, animated = true } = {}) {
    if (points.length === 0) return false;
    return this.send(viewId, "fitMapToPoints", { points: points.map(plain), padding, animated }, "调整地图视野失败: ");
  }

  /** Replaces the map's line; an empty one takes it away. */
  drawPolyline(viewId: number, points: readonly Point[]) {
    return this.send(viewId, "drawPolyline", { points: points.map(plain) }, "绘制折线失败: ");
  }

  private async send(viewId: number, method: string, args: unknown, failure: string) {
    try {
      return (await this.channels.invoke(mapChannel(viewId), method, args)) === true;
    } catch (error) {
      print(() => failure + printed(error));
      return false;
    }
  }
}
