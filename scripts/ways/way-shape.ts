import { readFileSync } from "node:fs";
import { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { MapFile } from "../../src/platform/map/engine/map-file.ts";
import { stepActionFromText, type Step } from "../../src/navigation/guidance/journey/step.ts";
import { linkFromJson } from "../../src/navigation/guidance/way/link.ts";
import { bearingTo, distanceTo, normalizeAngle } from "../../src/positioning/distance-and-bearing.ts";
import type { LatLng } from "../../src/positioning/map-sdk/lat-lng.ts";

type SdkWay = { steps: readonly { action?: string; iconType?: number; links: readonly unknown[] }[] };

/** Three hundred ways between places drawn at random on a map, always the same; or a list of ways as the map SDK gives them. */
export function readWays(path: string) {
  const file = JSON.parse(readFileSync(path, "utf8")) as MapFile | SdkWay[];
  return (Array.isArray(file) ? file : drawWays(file)).map(({ steps }) =>
    steps.map(({ action, iconType, links }): Step => ({
      instruction: "",
      distance: 0,
      duration: 0,
      points: [],
      action: stepActionFromText(action),
      iconType,
      links: links.map(linkFromJson),
    })),
  );
}

function drawWays(file: MapFile, many = 300) {
  const engine = new MapEngine(file);
  const [west, south, east, north] = file.bounds;
  let seed = 20_260;
  const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
  const somewhere = () =>
    engine.projection.toLatLng([west + random() * (east - west), south + random() * (north - south)]);
  const ways: SdkWay[] = [];
  for (let tries = 0; ways.length < many && tries < many * 20; tries++) {
    const [way] = engine.routes(somewhere(), somewhere(), { most: 1 });
    if (way && way.distance > 150) ways.push(way);
  }
  return ways;
}

/** The way as it is walked, seen over stretches that no single corner fills. */
export class WayShape {
  readonly along: number[];
  readonly points: readonly LatLng[];

  constructor(steps: readonly Step[]) {
    this.points = steps.flatMap(({ links = [] }) => links.flatMap(({ coordinates }) => coordinates));
    let metres = 0;
    this.along = this.points.map((point, i) => (metres += i === 0 ? 0 : distanceTo(this.points[i - 1]!, point)));
  }

  get length() {
    return this.along.at(-1)!;
  }

  pointAt(metres: number): LatLng {
    const i = this.along.findIndex((there) => there >= metres);
    if (i <= 0) return this.points.at(i)!;
    const [from, to] = [this.points[i - 1]!, this.points[i]!];
    const share = (metres - this.along[i - 1]!) / (this.along[i]! - this.along[i - 1]!);
    return {
      latitude: from.latitude + (to.latitude - from.latitude) * share,
      longitude: from.longitude + (to.longitude - from.longitude) * share,
    };
  }

  heading = (from: number, to: number) => bearingTo(this.pointAt(from), this.pointAt(to));

  /**
   * Twenty metres after a place against twenty before it, the corner itself left out. Who turns left twice and comes out to the
   * right has still turned left.
   */
  turnAt(at: number) {
    const angle = normalizeAngle(this.heading(at + 4, at + 24) - this.heading(at - 24, at - 4));
    const headings = Array.from({ length: 21 }, (_, i) => this.heading(at - 23 + i * 2, at - 21 + i * 2));
    const wound = headings.slice(1).reduce((sum, next, i) => sum + normalizeAngle(next - headings[i]!), 0);
    return angle + 360 * Math.round((wound - angle) / 360);
  }

  bends(least: number) {
    const bends: { at: number; angle: number }[] = [];
    for (let at = 24; at < this.length - 24; at += 2) {
      if (Math.abs(this.turnAt(at)) < least) continue;
      let peak = at;
      const side = Math.sign(this.turnAt(at));
      for (; at < this.length - 24 && this.turnAt(at) * side >= least; at += 2) {
        if (this.turnAt(at) * side > this.turnAt(peak) * side) peak = at;
      }
      bends.push({ at: peak, angle: this.turnAt(peak) });
    }
    return bends;
  }
}
