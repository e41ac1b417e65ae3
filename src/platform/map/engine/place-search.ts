import Flatbush from "flatbush";
import MiniSearch from "minisearch";
import { distance, type LatLng, type Point, type Projection } from "./geometry.ts";
import type { MapFile, PlaceRecord } from "./map-file.ts";

export type Found = { place: PlaceRecord; distance: number };

/** Chinese has no spaces: single characters and pairs are the words. */
const wordsOf = (text: string): string[] => {
  const letters = [...text.toLowerCase().replace(/[\s()（）·]/gu, "")];
  return [...letters, ...letters.slice(1).map((letter, i) => letters[i]! + letter)];
};

/** Finds places by name, by address and by what lies near. */
export class PlaceSearch {
  private readonly places: PlaceRecord[];
  private readonly names = new MiniSearch<{ id: number; name: string; address: string }>({
    fields: ["name", "address"],
    tokenize: wordsOf,
    searchOptions: { combineWith: "AND", boost: { name: 3 } },
  });
  private readonly near: Flatbush;

  constructor(
    file: MapFile,
    private readonly projection: Projection,
  ) {
    this.places = file.places;
    this.names.addAll(this.places.map(([name, , , , more], id) => ({ id, name, address: more?.address ?? "" })));
    this.near = new Flatbush(Math.max(1, this.places.length));
    for (const [, , x, y] of this.places) this.near.add(x / 10, y / 10);
    if (this.places.length === 0) this.near.add(0, 0);
    this.near.finish();
  }

  byName(text: string, from?: LatLng): Found[] {
    const here = from && this.projection.toPoint(from);
    const away = ([, , x, y]: PlaceRecord): number => (here ? distance(here, [x / 10, y / 10]) : 0);
    return this.names
      .search(text)
      .map(({ id, score }) => ({ place: this.places[id as number]!, score }))
      .map(({ place, score }) => ({ place, distance: away(place), rank: score / (1 + away(place) / 1500) }))
      .sort((a, b) => b.rank - a.rank)
      .map(({ place, distance: metres }) => ({ place, distance: metres }));
  }

  /** Places around a point, nearest first; `types` are the first digits of the wanted codes. */
  around(at: LatLng, radius: number, types: readonly string[] = []): Found[] {
    const here: Point = this.projection.toPoint(at);
    return this.near
      .neighbors(
        here[0],
        here[1],
        200,
        radius,
        (i) => types.length === 0 || types.some((type) => this.places[i]![1].startsWith(type)),
      )
      .map((i) => this.places[i]!)
      .map((place) => ({ place, distance: distance(here, [place[2] / 10, place[3] / 10]) }));
  }
}
