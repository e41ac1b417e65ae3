import * as z from "zod/mini";
import { distanceTo } from "../distance-and-bearing.ts";
import type { LatLng } from "../map-sdk/lat-lng.ts";
import { optionalText } from "../map-sdk/map-fields.ts";
import { storedTime } from "./stored-time.ts";

/** A lift, under the name of its house. */
export type Building = {
  readonly id: string;
  readonly name: string;
  readonly latitude?: number | undefined;
  readonly longitude?: number | undefined;
  /** In metres. Stored only: houses leave out floors and have high halls, so nothing is counted with it. */
  readonly floorHeight: number;
  readonly hPaPerFloor: number;
  readonly createdAt: Date;
  readonly lastVisitedAt: Date;
  readonly calibrationCount: number;
  /** Where the last ride from the ground floor went. */
  readonly lastTargetLabel?: string | undefined;
};

export const printBuilding = ({ id, name }: Building) => `Building(id: ${id}, name: ${name})`;

const near = 200;

const optionalNumber = z.pipe(
  z.nullish(z.number()),
  z.transform((value) => value ?? undefined),
);
const storedBuilding = z.pipe(
  z.object({
    id: z.string(),
    name: z.string(),
    latitude: optionalNumber,
    longitude: optionalNumber,
    floorHeight: z._default(z.number(), 3),
    hPaPerFloor: z._default(z.number(), 0.36),
    createdAt: storedTime,
    lastVisitedAt: storedTime,
    calibrationCount: z._default(z.int(), 0),
    lastTargetLabel: optionalText,
  }),
  // Off the coast of Africa: such a place was never measured.
  z.transform((building): Building => {
    const isNowhere = building.latitude === 0 && building.longitude === 0;
    return isNowhere ? { ...building, latitude: undefined, longitude: undefined } : building;
  }),
);

/** Fails when a field that must be there is missing or of the wrong kind. */
export const buildingFromJson = (json: unknown): Building => storedBuilding.parse(json);

/** The nearest one within 200 metres. */
export function nearestBuilding(buildings: readonly Building[], place: LatLng): Building | undefined {
  let nearest: { building: Building; distance: number } | undefined;
  for (const building of buildings) {
    const { latitude, longitude } = building;
    if (latitude === undefined || longitude === undefined) continue;
    const distance = distanceTo({ latitude, longitude }, place);
    if (distance <= near && distance < (nearest?.distance ?? Infinity)) nearest = { building, distance };
  }
  return nearest?.building;
}
