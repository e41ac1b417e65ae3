// What the guidance makes of a route's links: its rules for turns, curves and crossings, for measuring only.
import { type LatLng, turn } from "../../src/platform/map/engine/geometry.ts";
import type { Route, RouteLink } from "../../src/platform/map/engine/route.ts";

type SubLink = { points: LatLng[]; link: RouteLink; last: boolean; curve: boolean; angle: number; step: number };
export type Heard = { kind: "turn" | "curve" | "crossing"; angle: number; at: LatLng; step: number };

function bearingTo(a: LatLng, b: LatLng): number {
  const rad = Math.PI / 180;
  const [from, to, across] = [a.latitude * rad, b.latitude * rad, (b.longitude - a.longitude) * rad];
  const y = Math.sin(across) * Math.cos(to);
  const x = Math.cos(from) * Math.sin(to) - Math.sin(from) * Math.cos(to) * Math.cos(across);
  return (Math.atan2(y, x) / rad + 360) % 360;
}

function split(link: RouteLink, step: number): SubLink[] {
  const points = link.coordinates.map(({ lat, lng }) => ({ latitude: lat, longitude: lng }));
  const last = points.length - 1;
  const piece = (from: number, to: number, curve = false, angle = 0): SubLink => ({
    points: points.slice(from, to + 1),
    link,
    last: false,
    curve,
    angle,
    step,
  });
  if (last === 1) return [piece(0, 1)];
  const runs: { at: number; count: number; angle: number }[] = [];
  for (let v = 1; v < last; v++) {
    const u = turn(bearingTo(points[v - 1]!, points[v]!), bearingTo(points[v]!, points[v + 1]!));
    if (Math.abs(u) < 10) continue;
    const run = runs.at(-1);
    if (run && Math.sign(run.angle) === Math.sign(u)) [run.count, run.angle] = [run.count + 1, run.angle + u];
    else runs.push({ at: v, count: 1, angle: u });
  }
  const pieces: SubLink[] = [];
  let end = 0;
  for (const { at, count, angle } of runs.filter((run) => Math.abs(run.angle) >= 60)) {
    if (end < at) pieces.push(piece(end, at));
    end = at + count;
    pieces.push(piece(at, end, count > 1, angle));
  }
  if (end < last) pieces.push(piece(end, last));
  return pieces;
}

export function heardOn(route: Route): Heard[] {
  const pieces = route.steps.flatMap((step, s) =>
    step.links.flatMap((link) => {
      const list = split(link, s);
      if (list.length > 0) list.at(-1)!.last = true;
      return list;
    }),
  );
  const links = route.steps.flatMap((step) => step.links);
  const heard: Heard[] = [];
  let lit = false;
  const litCrossings = new Map<RouteLink, number>();
  links.forEach((link, i) => {
    let trailing = 0;
    while (links[i + 1 + trailing]?.formWay === 2) trailing++;
    if (link.hasTrafficLight) [lit] = [true, litCrossings.set(link, Math.max(1, trailing))];
    else if (lit && link.formWay === 2 && trailing > 0) litCrossings.set(link, trailing);
    else lit = false;
  });
  pieces.forEach((piece, i) => {
    const next = pieces[i + 1];
    const at = piece.points.at(-1)!;
    if (piece.curve) heard.push({ kind: "curve", angle: piece.angle, at: piece.points[0]!, step: piece.step });
    if (!next) return;
    const angle = turn(bearingTo(piece.points.at(-2)!, at), bearingTo(next.points[0]!, next.points[1]!));
    const straight = Math.abs(angle) < 60;
    if (!straight && !next.curve) heard.push({ kind: "turn", angle, at, step: piece.step });
    const [l, m] = [piece.link, next.link];
    const lights = piece.last && litCrossings.has(l);
    const roads =
      piece.last &&
      straight &&
      (m.formWay === 2 || (l.formWay !== 2 && l.roadName && m.roadName && l.roadName !== m.roadName));
    if (lights || roads) heard.push({ kind: "crossing", angle, at, step: piece.step });
  });
  return heard;
}
