import type { BusSegment, RouteTransitMode } from "./transit-route.ts";

/** How people call a line: "12路" for "12路(火车站--体育中心)", "3号线" for "地铁3号线(番禺广场-机场北)". */
export function simplifyTransitName(lineName: string, isSubway: boolean) {
  if (!isSubway) return lineName.replace(/\([^)]*\)|（[^）]*）/g, "").trim();
  const name = lineName.replace(/^地铁/, "");
  const [, main, detail] = /^(.+?)\((.+?)\)$/.exec(name) ?? [];
  if (main === undefined || detail === undefined) return name;
  return /站|-/.test(detail) ? main.trim() : `${main.trim()}(${detail.trim()})`;
}

/** Every line that serves a ride, by its short name. */
export function transitLineNames({ mode, lineName, alternatives }: BusSegment): readonly string[] {
  const names = alternatives.length > 0 ? alternatives.map(({ name }) => name) : [lineName];
  const shortened = (name: string) => simplifyTransitName(name.trim(), mode === "subway");
  // One name may stand for several lines; what its brackets hold is no line.
  const shortNames = names.flatMap((name) => shortened(name).split("/")).map(shortened);
  return [...new Set(shortNames.filter(Boolean))];
}

/** The stop after which a line's name says that it is bound: "体育中心" for "12路(火车站--体育中心)". */
export function terminalOf(lineName: string) {
  for (const brackets of [/\(([^)]+)\)/, /（([^）]+)）/]) {
    const ends = brackets.exec(lineName)?.[1] ?? "";
    const separator = ["-", "—", "至", "到"].find((sign) => ends.includes(sign));
    if (separator) return ends.split(separator).at(-1)!.trim();
  }
  return undefined;
}

/** Where a ride leads: a ring may end where one gets on, and that tells nobody which way it goes. */
export const wayOf = (terminal: string, boarding: string, alighting: string) =>
  terminal === boarding ? alighting : terminal;

/** As a passenger counts them: the one where they get off included. Some answers list the stops and don't count them. */
export const stopsRidden = ({ viaCount, viaStops }: { viaCount: number; viaStops: readonly unknown[] }) =>
  Math.max(viaCount, viaStops.length) + 1;

const kinds: Readonly<Record<RouteTransitMode, (line: string) => string>> = {
  bus: (line) => `${line}公交车`,
  brt: (line) => `${line}公交车`,
  subway: (line) => `地铁${line}`,
  railway: (line) => `${line}列车`,
  tram: (line) => (line.startsWith("有轨电车") ? line : `有轨电车${line}`),
  ferry: (line) => (line.endsWith("轮渡") ? line : `${line}轮渡`),
};

/** With what one rides: "12路公交车", "地铁1号线". */
export const lineText = ({ name, type }: { readonly name: string; readonly type: RouteTransitMode }) =>
  kinds[type](simplifyTransitName(name.trim(), type === "subway"));
