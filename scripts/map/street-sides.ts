import { between, distance, lineLength } from "../../src/platform/map/engine/geometry.ts";
import { beside, indexPieces } from "./lines-beside.ts";
import type { Draft } from "./mapped-lines.ts";

/** Names each footway after the street that it runs along. */
export function nameFootways(edges: readonly Draft[]): Draft[] {
  const namedStreets = indexPieces(edges.filter(({ kind, name }) => ["street", "road"].includes(kind) && name));
  /** Cuts a footway where the street beside it changes; a change of less than 25 m doesn't count. */
  return edges.flatMap((edge) => {
    if (!["footway", "street"].includes(edge.kind) || edge.name) return [edge];
    const runs: { name: string; from: number; length: number }[] = [];
    for (let i = 1; i < edge.points.length; i++) {
      const [a, b] = [edge.points[i - 1]!, edge.points[i]!];
      const name = beside(a, b, namedStreets, 22)?.edge.name ?? "";
      if (runs.at(-1)?.name === name) runs.at(-1)!.length += distance(a, b);
      else runs.push({ name, from: i - 1, length: distance(a, b) });
    }
    while (runs.length > 1) {
      const short = runs.reduce((least, run) => (run.length < least.length ? run : least));
      const i = runs.indexOf(short);
      const neighbour = [runs[i - 1], runs[i + 1]].filter(Boolean).sort((a, b) => b!.length - a!.length)[0]!;
      if (short.length >= 25 && short.name !== neighbour.name) break;
      neighbour.length += short.length;
      neighbour.from = Math.min(neighbour.from, short.from);
      runs.splice(i, 1);
    }
    return runs.map((run, i) => {
      const to = runs[i + 1]?.from ?? edge.points.length - 1;
      return {
        ...edge,
        name: run.name,
        nodes: edge.nodes.slice(run.from, to + 1),
        points: edge.points.slice(run.from, to + 1),
      };
    });
  });
}

/** So much dearer is the roadway where a footway runs beside it, and in a junction: taken only where footways don't join. */
const roadwayBesideFootway = 3;
const roadwayInJunction = 14;

export function makeRoadwaysDearer(edges: readonly Draft[]): void {
  const besideFootway = new Set<Draft>();
  const footways = indexPieces(edges.filter(({ kind, width }) => kind === "footway" && width > 0));
  for (const edge of edges) {
    if (edge.kind !== "street") continue;
    let covered = 0;
    let total = 0;
    for (let i = 1; i < edge.points.length; i++) {
      const [a, b] = [edge.points[i - 1]!, edge.points[i]!];
      const parts = Math.max(1, Math.round(distance(a, b) / 15));
      for (let part = 0; part < parts; part++) {
        total += distance(a, b) / parts;
        const [c, d] = [between(a, b, part / parts), between(a, b, (part + 1) / parts)];
        if (beside(c, d, footways, 14 + edge.width / 2)) covered += distance(a, b) / parts;
      }
    }
    if (covered > total * 0.6) besideFootway.add(edge);
  }
  // Where such streets meet, the last metres before the junction are a crossing without stripes: dearer still.
  const streetsAt = new Map<string, Set<string>>();
  for (const { kind, name, nodes: ids } of edges) {
    if (kind !== "street") continue;
    for (const id of [ids[0]!, ids.at(-1)!]) streetsAt.set(id, (streetsAt.get(id) ?? new Set()).add(name));
  }
  for (const edge of besideFootway) {
    const junction = [edge.nodes[0]!, edge.nodes.at(-1)!].some((id) => streetsAt.get(id)!.size > 1);
    edge.cost *= junction && lineLength(edge.points) < 35 ? roadwayInJunction : roadwayBesideFootway;
  }
}
