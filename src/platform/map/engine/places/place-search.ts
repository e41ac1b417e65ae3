import type Flatbush from "flatbush";
import MiniSearch from "minisearch";
import { indexOf } from "../box-index.ts";
import { boxOf, distance, type LatLng, type Point, type Projection } from "../geometry.ts";
import type { MapFile, PlacePart, PlaceRecord } from "../map-file.ts";
import { townClock } from "../town-clock.ts";
import { openingTexts } from "./opening-hours.ts";
import type { Place, SubPlace } from "./place.ts";
import { isOfTypes, kindNamed } from "./place-kinds.ts";

/** Something that can be found: a place, or a part of one. */
type Entry = { record: PlaceRecord; at: Point; owner?: PlaceRecord };
type Ranked = { entry: Entry; away: number };

/** Chinese has no spaces: single characters and pairs are the words. Keyboards can write digits and letters as wide as these. */
const wordsOf = (text: string): string[] => {
  const narrow = text.normalize("NFKC").toLowerCase();
  const letters = Array.from(narrow.replace(/[\s()·]/gu, ""));
  return [...letters, ...letters.slice(1).map((letter, i) => letters[i]! + letter)];
};

const partTypes: Readonly<Record<string, string>> = { 出入口: "150501", 停车场: "150900", 门: "991000" };
/** Stays the same as long as the place stays where it is. */
const idOf = (kind: string, x: number, y: number): string =>
  (kind + (x + 1_000_000).toString(36).padStart(5, "0") + (y + 1_000_000).toString(36).padStart(5, "0")).toUpperCase();

/** Finds places by name, by kind, by id and by what lies near. */
export class PlaceSearch {
  private readonly entries: Entry[];
  private readonly byId = new Map<string, Entry>();
  private readonly names = new MiniSearch<{ id: number; name: string; address: string }>({
    fields: ["name", "address"],
    tokenize: wordsOf,
    searchOptions: { combineWith: "AND", boost: { name: 3 } },
  });
  private readonly near: Flatbush;

  constructor(
    private readonly file: MapFile,
    private readonly projection: Projection,
  ) {
    const at = (x: number, y: number): Point => [x / 10, y / 10];
    const places = file.places.map((record): Entry => ({ record, at: at(record[2], record[3]) }));
    const parts = file.places.flatMap((owner) =>
      (owner[4]?.parts ?? [])
        .filter(([, kind]) => partTypes[kind])
        .map(([name, kind, x, y]): Entry => ({ record: [name, partTypes[kind]!, x, y], at: at(x, y), owner })),
    );
    this.entries = [...places, ...parts];
    this.names.addAll(
      this.entries.map(({ record: [name, , , , more] }, id) => ({ id, name, address: more?.address ?? "" })),
    );
    this.near = indexOf(this.entries.map((entry) => boxOf([entry.at])));
    for (const entry of this.entries) this.byId.set(this.id(entry), entry);
  }

  /** By name, the best first; a text that names a kind brings the nearest of it. */
  find(text: string, from?: LatLng): Place[] {
    return this.ranked(text.trim(), from).map(({ entry, away }) => this.place(entry, from && away));
  }

  /** Places around a point, nearest first. `types` are the map SDK's codes; "" as a text means everything. */
  around(at: LatLng, radius: number, types: readonly string[] = [], text = ""): Place[] {
    if (text) {
      const found = this.ranked(text, at).filter(({ entry, away }) => {
        return away <= radius && isOfTypes(entry.record[1], types);
      });
      return found.sort((a, b) => a.away - b.away).map(({ entry, away }) => this.place(entry, away));
    }
    const here = this.projection.toPoint(at);
    const isWanted = (i: number): boolean => {
      const entry = this.entries[i];
      if (!entry || (entry.owner && types.length === 0)) return false;
      return isOfTypes(entry.record[1], types);
    };
    const found = this.near.neighbors(here[0], here[1], 50, radius, isWanted).map((i) => this.entries[i]!);
    return found.map((entry) => this.place(entry, distance(here, entry.at)));
  }

  withId(id: string): Place | undefined {
    const entry = this.byId.get(id);
    return entry && this.withParts(entry);
  }

  /** The best place for a name, with its entrances. */
  first(text: string, from?: LatLng): Place | undefined {
    const best = this.ranked(text.trim(), from)[0];
    return best && this.withParts(best.entry, from && best.away);
  }

  private withParts(entry: Entry, away?: number): Place {
    const parts = entry.record[4]?.parts;
    const place = this.place(entry, away);
    return parts ? { ...place, subPois: parts.map((part) => this.part(part, entry.record)) } : place;
  }

  private ranked(text: string, from?: LatLng): Ranked[] {
    const here = from && this.projection.toPoint(from);
    const away = ({ at }: Entry): number => (here ? distance(here, at) : 0);
    const kind = kindNamed(text);
    if (kind) {
      const isOfKind = ({ record: [name, type], owner }: Entry): boolean =>
        !owner && (type.startsWith(kind) || name.includes(text));
      const found = this.entries.filter(isOfKind).map((entry) => ({ entry, away: away(entry) }));
      return found.sort((a, b) => a.away - b.away);
    }
    const exact = ({ record: [name] }: Entry): number => (name === text ? 3 : name.startsWith(text) ? 1.5 : 1);
    return this.matches(text)
      .map(({ id, score }) => ({ entry: this.entries[id as number]!, score }))
      .map(({ entry, score }) => {
        const part = entry.owner ? 0.7 : 1;
        return { entry, away: away(entry), rank: (score * exact(entry) * part) / (1 + away(entry) / 1500) };
      })
      .sort((a, b) => b.rank - a.rank);
  }

  /** Those with all of the text; if there are none, those with most of it: people say more than a name. */
  private matches(text: string): { id: unknown; score: number }[] {
    const all = this.names.search(text);
    if (all.length > 0) return all;
    const words = wordsOf(text);
    const pairs = words.filter((word) => word.length === 2);
    return this.names
      .search(text, { combineWith: "OR" })
      .filter(({ queryTerms }) => queryTerms.filter((word) => pairs.includes(word)).length > pairs.length * 0.6);
  }

  private id({ record: [, , x, y], owner }: Entry): string {
    return idOf(owner ? "E" : "P", x, y);
  }

  private place(entry: Entry, away?: number): Place {
    const [name, type, , , more = {}] = entry.record;
    const { city, citycode, district } = this.file.area;
    return {
      id: this.id(entry),
      name,
      type,
      address: more.address ?? entry.owner?.[4]?.address ?? "",
      ...this.projection.toLatLng(entry.at),
      ...(away !== undefined && { distance: Math.round(away) }),
      ...(more.tel && { tel: more.tel }),
      ...(city && { city }),
      ...(citycode && { citycode }),
      ...(district && { district }),
      ...(more.hours && openingTexts(more.hours, townClock().getUTCDay())),
    };
  }

  private part([name, kind, x, y]: PlacePart, owner: PlaceRecord): SubPlace {
    const plain = owner[0].replace(/\([^)]*站\)$/, "");
    return {
      id: idOf(partTypes[kind] ? "E" : "P", x, y),
      name,
      sname: name.startsWith(plain) ? name.slice(plain.length) : name,
      subTypeDes: kind,
      address: owner[4]?.address ?? "",
      ...this.projection.toLatLng([x / 10, y / 10]),
    };
  }
}
