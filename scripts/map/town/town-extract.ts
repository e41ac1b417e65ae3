import { randomFrom } from "../../../src/platform/numbers/test-random.ts";
export type Tags = Record<string, string>;
/** Metres east and north of the town's middle, before its streets are bent. */
export type Spot = [x: number, y: number];

const centre = { latitude: 31.2, longitude: 120.12 }; // in the middle of a lake, so it lies over nobody's home
const metresPerDegree = 111_194.93;
/** The town is turned a little and has gentle bends, so that it doesn't look like a chessboard. */
const turned = 0.12;

export const spot = (x: number, y: number): Spot => [x, y];
export const box = (x: number, y: number, width: number, height: number): Spot[] => [
  spot(x, y),
  spot(x + width, y),
  spot(x + width, y + height),
  spot(x, y + height),
];
/** Points on the straight line between two spots, about 45 m apart, so that the town's bends show. */
export function line(from: Spot, to: Spot): Spot[] {
  const parts = Math.max(1, Math.round(Math.hypot(to[0] - from[0], to[1] - from[1]) / 45));
  return Array.from({ length: parts + 1 }, (_, i) => [
    from[0] + ((to[0] - from[0]) * i) / parts,
    from[1] + ((to[1] - from[1]) * i) / parts,
  ]);
}

const escape = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
const written = (tags: Tags): string =>
  Object.entries(tags)
    .map(([key, value]) => `<tag k="${key}" v="${escape(value)}"/>`)
    .join("");

/** Collects what is invented and writes it as an OpenStreetMap extract. The same seed gives the same town. */
export class TownExtract {
  private readonly out: string[] = [];
  private readonly known = new Map<string, number>();
  private readonly tags = new Map<number, Tags>();
  private readonly spots: Spot[] = [];
  private lastId = 1_000_000;
  readonly random: () => number;

  /** With `isCareless` the town is mapped as carelessly as many a real one. */
  constructor(
    seed: number,
    readonly isCareless = false,
  ) {
    this.random = randomFrom(seed);
  }

  pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.random() * list.length)]!;
  }

  /** A node; the same place is the same node, so that ways meet. */
  node([x, y]: Spot, tags: Tags = {}): number {
    const key = `${x.toFixed(1)},${y.toFixed(1)}`;
    const id = this.known.get(key) ?? this.spots.push([x, y]);
    this.known.set(key, id);
    this.tags.set(id, { ...this.tags.get(id), ...tags });
    return id;
  }

  way(spots: readonly Spot[], tags: Tags): number {
    const id = ++this.lastId;
    const nodes = spots.map((at) => `<nd ref="${this.node(at)}"/>`).join("");
    this.out.push(`<way id="${id}">${nodes}${written(tags)}</way>`);
    return id;
  }

  area(spots: readonly Spot[], tags: Tags): number {
    return this.way([...spots, spots[0]!], tags);
  }

  lane(spots: readonly Spot[], tags: Tags = {}): number {
    return this.way(spots, { highway: "service", ...tags });
  }

  path(spots: readonly Spot[], tags: Tags = {}): number {
    return this.way(spots, { highway: "footway", ...tags });
  }

  relation(members: readonly { type: "node" | "way"; ref: number; role: string }[], tags: Tags): void {
    const list = members.map(({ type, ref, role }) => `<member type="${type}" ref="${ref}" role="${role}"/>`).join("");
    this.out.push(`<relation id="${++this.lastId}">${list}${written(tags)}</relation>`);
  }

  /** All nodes so far that lie where the caller wants them. */
  find(wanted: (at: Spot) => boolean): Spot[] {
    return this.spots.filter(wanted);
  }

  /** The extract in XML, covering so many metres in each direction. */
  text(reach: number): string {
    const degrees = ([x, y]: Spot): [number, number] => [
      centre.latitude + y / metresPerDegree,
      centre.longitude + x / (metresPerDegree * Math.cos((centre.latitude * Math.PI) / 180)),
    ];
    const nodes = this.spots.map(([x, y], i) => {
      const [bentX, bentY] = [x + 28 * Math.sin(y / 310) + 10 * Math.sin(x / 190), y + 24 * Math.sin(x / 350 + 1)];
      const [latitude, longitude] = degrees([
        bentX * Math.cos(turned) - bentY * Math.sin(turned),
        bentX * Math.sin(turned) + bentY * Math.cos(turned),
      ]);
      const tags = written(this.tags.get(i + 1)!);
      return `<node id="${i + 1}" lat="${latitude.toFixed(7)}" lon="${longitude.toFixed(7)}">${tags}</node>`;
    });
    const [south, west] = degrees([-reach, -reach]);
    const [north, east] = degrees([reach, reach]);
    const bounds = `<bounds minlat="${south}" minlon="${west}" maxlat="${north}" maxlon="${east}"/>`;
    const all = [bounds, ...nodes, ...this.out].join("\n");
    return `<?xml version="1.0" encoding="UTF-8"?>\n<osm version="0.6" generator="invent-town">\n${all}\n</osm>\n`;
  }
}
