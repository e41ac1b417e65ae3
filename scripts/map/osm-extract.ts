import { createReadStream } from "node:fs";
import { createGunzip } from "node:zlib";
import gcoord from "gcoord";
import { SaxesParser } from "saxes";
import type { LatLng } from "../../src/platform/map/engine/geometry.ts";
import { Unusable } from "./unusable.ts";

export type Tags = Record<string, string>;
export type OsmNode<At> = { at: At; tags?: Tags };
export type OsmWay = { nodes: string[]; tags: Tags };
export type OsmRelation = { members: { type: string; ref: string; role: string }[]; tags: Tags };
export type Extract<At> = {
  /** The program that wrote it. */
  generator: string;
  /** South, west, north, east in degrees, if it says what it covers. */
  bounds: [number, number, number, number] | undefined;
  nodes: Map<string, OsmNode<At>>;
  ways: Map<string, OsmWay>;
  relations: OsmRelation[];
};

const faults: Readonly<Record<string, string>> = {
  ENOENT: "isn't there",
  EACCES: "may not be read",
  EISDIR: "is a folder",
  Z_BUF_ERROR: "ends too early: download it again",
  Z_DATA_ERROR: "isn't packed with gzip, whatever its name says",
};

/** Reads an OpenStreetMap extract in XML, packed or not. */
export async function readExtract(path: string): Promise<Extract<LatLng>> {
  if (path.endsWith(".pbf")) throw new Unusable(`${path} is in the PBF form: an extract in XML (.osm) is needed.`);
  let isExtract = false;
  try {
    return await parseExtract(path, () => (isExtract = true));
  } catch (error) {
    if (error instanceof Unusable) throw error;
    const fault = faults[(error as NodeJS.ErrnoException).code ?? ""];
    if (fault) throw new Unusable(`${path} ${fault}.`);
    // What is left are the parser's complaints.
    throw new Unusable(
      isExtract ? `${path} is damaged or ends too early: download it again.` : `${path} is no OpenStreetMap extract.`,
    );
  }
}

async function parseExtract(path: string, onRoot: () => void): Promise<Extract<LatLng>> {
  const extract: Extract<LatLng> = {
    generator: "",
    bounds: undefined,
    nodes: new Map(),
    ways: new Map(),
    relations: [],
  };
  let tags: Tags = {};
  let refs: string[] = [];
  let members: OsmRelation["members"] = [];
  const parser = new SaxesParser();
  let hasRoot = false;
  parser.on("opentag", ({ name, attributes: is }) => {
    if (!hasRoot && name !== "osm") throw new Unusable(`${path} is no OpenStreetMap extract.`);
    if (!hasRoot) onRoot();
    hasRoot = true;
    if (name === "tag") tags[is["k"]!] = is["v"]!;
    else if (name === "nd") refs.push(is["ref"]!);
    else if (name === "member") members.push({ type: is["type"]!, ref: is["ref"]!, role: is["role"]! });
    else if (name === "bounds") {
      const [south, west, north, east] = ["minlat", "minlon", "maxlat", "maxlon"].map((key) => Number(is[key]));
      extract.bounds = [south!, west!, north!, east!];
    } else if (name === "osm") extract.generator = is["generator"] ?? "";
    else {
      tags = {};
      refs = [];
      members = [];
    }
  });
  parser.on("closetag", ({ name, attributes: is }) => {
    if (name === "node" && is["lat"] && is["lon"]) {
      const at = { latitude: Number(is["lat"]), longitude: Number(is["lon"]) };
      extract.nodes.set(is["id"]!, Object.keys(tags).length > 0 ? { at, tags } : { at });
    } else if (name === "way") extract.ways.set(is["id"]!, { nodes: refs, tags });
    else if (name === "relation") extract.relations.push({ members, tags });
  });
  const file = createReadStream(path);
  const stream = path.endsWith(".gz") ? file.pipe(createGunzip()) : file;
  stream.setEncoding("utf8");
  for await (const chunk of stream) parser.write(chunk as string);
  parser.close();
  return extract;
}

/** Extracts are in the world's coordinates, the map SDK counts in shifted ones. */
export function toMap({ latitude, longitude }: LatLng): LatLng {
  const [lng, lat] = gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.GCJ02) as [number, number];
  return { latitude: lat, longitude: lng };
}

/** The extract with all its positions turned into something else. */
export function placed<From, To>(extract: Extract<From>, place: (at: From) => To): Extract<To> {
  const nodes = [...extract.nodes].map(([id, node]): [string, OsmNode<To>] => [id, { ...node, at: place(node.at) }]);
  return { ...extract, nodes: new Map(nodes) };
}

/** Where a way's nodes lie; an extract may lack some of them. */
export function positionsOf<At>({ nodes }: Extract<At>, { nodes: ids }: Pick<OsmWay, "nodes"> = { nodes: [] }): At[] {
  return ids.filter((id) => nodes.has(id)).map((id) => nodes.get(id)!.at);
}
