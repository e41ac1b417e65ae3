import type { TransitInfo, TransitLineOption, TransitType } from "../../guidance/journey/transit-info.ts";
import { simplifyTransitName, stopsRidden, terminalOf } from "../../routes/transit-line.ts";

/** Some stations are called "…站" already. */
export const stationText = (name: string) => (/站[)）]?$/.test(name) ? name : `${name}站`);

type NamedLine = Pick<TransitLineOption, "name" | "type">;

/** As people call it: "12路", "1号线". */
export const shortLineName = ({ name, type }: NamedLine) => simplifyTransitName(name.trim(), type === "subway");

const kinds: Readonly<Record<TransitType, (line: string) => string>> = {
  bus: (line) => `${line}公交车`,
  brt: (line) => `${line}公交车`,
  subway: (line) => `地铁${line}`,
  railway: (line) => `${line}列车`,
  tram: (line) => `有轨电车${line}`,
  ferry: (line) => `${line}轮渡`,
};

/** With what kind of vehicle it is: "12路公交车". */
export const lineText = (line: NamedLine) => kinds[line.type](shortLineName(line));

export const ownLineOf = ({ lineName: name, type }: TransitInfo): NamedLine => ({ name, type });

export function directionText({ terminalName, lineName, direction }: TransitInfo) {
  const terminal = terminalName ?? terminalOf(lineName);
  return terminal ? `开往${terminal}方向` : direction;
}

/** As a passenger counts them. */
export function stopCountOf({ lineName, viaStops, alternatives = [] }: TransitInfo) {
  const viaCount = alternatives.find(({ name }) => name === lineName)?.viaCount ?? 0;
  return stopsRidden({ viaCount, viaStops });
}

/** What one has to know when one gets on. */
export function rideSummary(ride: TransitInfo) {
  const [count, name] = [stopCountOf(ride), ride.arrivalStop.name];
  const parts = [
    directionText(ride) || `开往${name}方向`,
    count > 1 && `共${count}站`,
    `${name}下车`,
    // Below the ground nobody knows where the train is.
    ride.type !== "subway" && "即将到站会提醒您",
  ];
  return parts.filter(Boolean).join("，");
}
