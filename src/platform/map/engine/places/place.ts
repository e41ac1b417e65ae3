import type { LatLng } from "../geometry.ts";

/** A place as the map SDK tells of it. */
export type Place = LatLng & {
  id: string;
  name: string;
  /** Six digits, the map SDK's code of what it is. */
  type: string;
  address: string;
  /** Whole metres from where one asked. */
  distance?: number;
  tel?: string;
  city?: string;
  citycode?: string;
  district?: string;
  openTimeToday?: string;
  openTimeWeek?: string;
  subPois?: SubPlace[];
};

/** An entrance, a gate, a car park or a building that belongs to a place. */
export type SubPlace = LatLng & {
  id: string;
  name: string;
  /** Without the name of what it belongs to: "南门". */
  sname: string;
  subTypeDes: string;
  address: string;
};
