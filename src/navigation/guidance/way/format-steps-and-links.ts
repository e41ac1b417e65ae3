import { printed } from "../../../core/printed-form.ts";
import type { Step } from "../journey/step.ts";
import type { LinkAnalysis } from "./analyze-links.ts";
import type { Link } from "./link.ts";
import { printSubLink } from "./sub-link.ts";

const length = 54;
const rule = "─".repeat(length);

const stepLine = ({ distance, action, iconType, road, links = [] }: Step, index: number) =>
  `║ step[${index}] ${distance.toFixed(0)}m action=${action} iconType=${printed(iconType)} ` +
  `road=${printed(road)} links=${links.length}`;
const linkLine = ({ length: metres, roadName, hasTrafficLight, formWay, facility, facilityAction }: Link, i: number) =>
  `║   link[${i}] ${metres.toFixed(0)}m road=${printed(roadName)} trafficLight=${hasTrafficLight} ` +
  `formWay=${printed(formWay)} facility=${facility ?? "-"} action=${facilityAction ?? "-"}`;

/** For the log: the way as the map SDK has told it, and what the guidance has made of it. */
export function formatStepsAndLinks(sdkSteps: readonly Step[], steps: readonly Step[], way: LinkAnalysis) {
  const linksOf = (step: number) => way.linksByStep[step] ?? [];
  return [
    `╔${"═".repeat(length)}`,
    "║ SDK steps+links 数据",
    `╠${rule}`,
    `║ 【SDK 原始 steps】${sdkSteps.length} 个`,
    ...sdkSteps.flatMap((step, i) => [stepLine(step, i), ...linksOf(i).map(linkLine)]),
    `╠${rule}`,
    `║ 【合并后 steps】${steps.length} 个`,
    ...steps.flatMap((step, i) => [
      `${stepLine(step, i)} "${step.instruction}"`,
      ...linksOf(i).flatMap((link, l) => [
        linkLine(link, l),
        ...link.coordinates.map(
          ({ latitude, longitude }, c) => `║       coord[${c}] = ${latitude.toFixed(12)},${longitude.toFixed(12)}`,
        ),
        ...(way.subLinksByStep[i] ?? [])
          .filter((piece) => piece.link === l)
          .map((piece) => `║     ${printSubLink(piece)}`),
      ]),
    ]),
    `╚${"═".repeat(length)}`,
  ].join("\n");
}
