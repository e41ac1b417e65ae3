import { lineLength } from "../../src/platform/map/engine/geometry.ts";
import { type Draft, isWalk } from "./mapped-lines.ts";

/** Leaves out what hangs on nothing, and joins lines that need no junction. */
export function connectLines(all: readonly Draft[]): { lines: Draft[]; lost: number } {
  let edges = [...all];
  const group = new Map<string, string>();
  const find = (id: string): string => {
    let root = id;
    while (group.has(root) && group.get(root) !== root) root = group.get(root)!;
    group.set(id, root);
    return root;
  };
  for (const edge of edges) if (isWalk(edge)) group.set(find(edge.nodes[0]!), find(edge.nodes.at(-1)!));
  const sizes = new Map<string, number>();
  for (const edge of edges) {
    if (isWalk(edge)) sizes.set(find(edge.nodes[0]!), (sizes.get(find(edge.nodes[0]!)) ?? 0) + lineLength(edge.points));
  }
  const main = [...sizes].reduce((best, entry) => (entry[1] > best[1] ? entry : best), ["", 0])[0];
  let lost = 0;
  edges = edges.filter((edge) => {
    if (!isWalk(edge) || find(edge.nodes[0]!) === main) return true;
    lost += lineLength(edge.points);
    if (edge.kind !== "street") return false;
    edge.kind = "road";
    edge.cost = 0;
    return true;
  });

  const ends = new Map<string, Draft[]>();
  for (const edge of edges) {
    if (isWalk(edge))
      for (const id of [edge.nodes[0]!, edge.nodes.at(-1)!]) ends.set(id, [...(ends.get(id) ?? []), edge]);
  }
  const alike = (a: Draft, b: Draft): boolean =>
    a !== b &&
    a.kind === b.kind &&
    a.name === b.name &&
    Math.abs(a.cost - b.cost) < 0.05 &&
    a.width === b.width &&
    a.level === b.level;
  const gone = new Set<Draft>();
  for (const [id, [a, b, third]] of ends) {
    if (!a || !b || third || !alike(a, b)) continue;
    const turned = (edge: Draft): Draft => ({
      ...edge,
      nodes: edge.nodes.toReversed(),
      points: edge.points.toReversed(),
    });
    const first = a.nodes.at(-1) === id ? a : turned(a);
    const second = b.nodes[0] === id ? b : turned(b);
    a.nodes = [...first.nodes, ...second.nodes.slice(1)];
    a.points = [...first.points, ...second.points.slice(1)];
    gone.add(b);
    const far = ends.get(second.nodes.at(-1)!)!;
    far[far.indexOf(b)] = a;
  }
  edges = edges.filter((edge) => !gone.has(edge));
  return { lines: edges, lost };
}
