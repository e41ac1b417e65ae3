import { Hono } from "hono";
import { z } from "zod";
import type { LatLng } from "../../src/platform/map/engine/geometry.ts";
import type { MapEngine } from "../../src/platform/map/engine/map-engine.ts";
import type { SubPlace } from "../../src/platform/map/engine/places/place.ts";
import type { CloudEnv } from "../cloud-env.ts";
import { check, success } from "../envelope.ts";
import { writePlace, writtenPlace } from "./location.ts";
import { openTown } from "./town.ts";

const tipsQuery = z.object({
  keywords: z.string().trim().min(1).max(200),
  datatype: z.literal("poi"),
  city: z.string().optional(),
  location: writtenPlace.optional(),
});

const mostPlaces = 10;

export const placeRoom = () =>
  new Hono<CloudEnv>().get("/navigation/search/inputtips", async (c) => {
    const { keywords, location } = check(tipsQuery, c.req.query());
    return success(c, { tips: inputTips(await openTown(), keywords, location) });
  });

/** The place that is meant with all ways into it, then others of such a name. */
function inputTips(town: MapEngine, keywords: string, from?: LatLng) {
  const meant = town.placeNamed(keywords, from);
  if (!meant) return [];
  const parts = meant.subPois ?? [];
  const told = new Set([meant.id, ...parts.map(({ id }) => id)]);
  const others = town.search(keywords, from).filter(({ id }) => !told.has(id));
  return [
    tip(meant),
    ...parts.map((part) => tip({ ...part, name: partName(meant.name, part) })),
    ...others.slice(0, mostPlaces - 1).map(tip),
  ];
}

const partName = (owner: string, { sname, subTypeDes }: SubPlace) =>
  subTypeDes === "停车场" ? `${owner}-${sname}` : `${owner}(${sname})`;

const tip = ({ id, name, address, ...at }: LatLng & Record<"id" | "name" | "address", string>) => ({
  id,
  name,
  address,
  location: writePlace(at),
});
