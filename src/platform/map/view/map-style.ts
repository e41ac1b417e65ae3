/*
 * Holds the colours for painting a map and picks a set by the map type's number. The sets build on
 * one another by spreading, so a colour changed in one can show in another.
 */
import type { AreaKind } from "../engine/map-file.ts";

/**
 * `areas` needs a colour for each kind, so a new kind of area fails to compile until every style
 * has one.
 */
export type MapStyle = Record<
  "ground" | "edge" | "street" | "mainStreet" | "path" | "stairs" | "text" | "place" | "halo" | "transit",
  string
> & { areas: Record<AreaKind, string> };

const day: MapStyle = {
  ground: "#f4f2ec",
  edge: "#dcd6c9",
  street: "#ffffff",
  mainStreet: "#fbe7b8",
  path: "#c6ae93",
  stairs: "#a5795a",
  text: "#5c574c",
  place: "#7b6c58",
  halo: "rgb(255 255 255 / 90%)",
  transit: "transparent",
  areas: {
    building: "#e7e2d8",
    water: "#bcd9e6",
    green: "#d5e6c8",
    sand: "#efe6cf",
    plaza: "#ece6ee",
    campus: "#eceadb",
    estate: "#f1ede4",
  },
};

/**
 * The satellite style takes its path, stairs, halo and transit colours from here. Its areas are
 * listed in full because a spread replaces that object whole.
 */
const night: MapStyle = {
  ground: "#1b2028",
  edge: "#10141a",
  street: "#3a4350",
  mainStreet: "#56503c",
  path: "#5f5648",
  stairs: "#b48a68",
  text: "#c9ced6",
  place: "#a9a08f",
  halo: "rgb(16 20 26 / 90%)",
  transit: "transparent",
  areas: {
    building: "#262d37",
    water: "#1d3a4c",
    green: "#1f3328",
    sand: "#34301f",
    plaza: "#2a2733",
    campus: "#24282c",
    estate: "#1f242c",
  },
};

/** There are no pictures from above: the ground takes the colours that it has from there. */
const satellite: MapStyle = {
  ...night,
  ground: "#46503f",
  edge: "#333a2e",
  street: "#8b8b84",
  mainStreet: "#a09a86",
  text: "#ffffff",
  place: "#f1ead8",
  areas: {
    building: "#8f8a80",
    water: "#2c4a50",
    green: "#3a5a34",
    sand: "#a39a78",
    plaza: "#8a857c",
    campus: "#55604a",
    estate: "#4c5645",
  },
};

/** By the map SDK's numbers; an unknown one is the standard map. */
const styles: Readonly<Record<number, MapStyle>> = { 1: satellite, 2: night, 4: { ...day, transit: "#7b4fc9" } };
/**
 * Type 0 isn't in the table and falls to `day`, like an unknown number. Type 4 is `day` with
 * transit lines in a visible colour.
 */
export const mapStyle = (type: number): MapStyle => styles[type] ?? day;
