import { bearingTo } from "../../../positioning/distance-and-bearing.ts";
import type { PlannerSnapshot } from "../../guidance/walk/planner-snapshot.ts";
import type { Link } from "../../guidance/way/link.ts";
import { currentMark, orUnknown, type DebugSection } from "./debug-text.ts";

export const noWalk = "当前非步行段";

type LinkUnderfoot = { readonly text: string; readonly link?: Link };

/** Degrees from north; nothing for a link that is a point. */
export function linkBearing({ coordinates }: Link) {
  return coordinates.length < 2 ? undefined : bearingTo(coordinates[0]!, coordinates[1]!);
}

const marksOf = ({ hasTrafficLight, formWay }: Link) =>
  (hasTrafficLight ? " 🚥" : "") + (formWay === undefined ? "" : ` fw=${formWay}`);

/** The link that the walker is on, or why it isn't known. */
export function currentLink(snapshot: PlannerSnapshot | undefined): LinkUnderfoot {
  if (!snapshot) return { text: "非步行段" };
  const { seg, link: index, steps, routeRemain = 0 } = snapshot;
  if (seg === undefined || index === undefined) return { text: "等待 SDK 索引…" };
  const step = steps[seg];
  if (!step) return { text: `seg 越界 seg=${seg}` };
  const link = step.links?.[index];
  if (!link) return { text: `link 越界 link=${index}` };
  const bearing = linkBearing(link);
  const direction = bearing === undefined ? "?" : `${Math.round(bearing)}°`;
  const place = `${link.roadName || "(无路名)"} · seg=${seg} link=${index} · 剩 ${routeRemain}m`;
  return { text: `${place} · ${direction}${marksOf(link)}`, link };
}

function linkLine(link: Link, index: number) {
  return `  [${index}] ${link.roadName ?? "?"} - ${link.length.toFixed(0)}m${marksOf(link)}`;
}

export function routeSections(snapshot: PlannerSnapshot | undefined): readonly DebugSection[] {
  if (!snapshot) return [{ lines: [noWalk] }];
  const { steps, seg, link, routeRemain } = snapshot;
  const place = `curSeg=${orUnknown(seg)}  curLink=${orUnknown(link)}  routeRemain=${orUnknown(routeRemain)}m`;
  return [
    { lines: [`steps=${steps.length} links=${countLinks(snapshot)}  ${place}`] },
    ...steps.map(({ links = [], distance }, j) => ({
      lines: [
        `[${j}] step  ${links.length} links · ${distance.toFixed(0)}m`,
        ...links.map((each, l) => (j === seg && l === link ? currentMark : "  ") + linkLine(each, l)),
      ],
    })),
  ];
}

export function routeCopy(snapshot: PlannerSnapshot | undefined): readonly string[] {
  if (!snapshot) return ["## 路线", noWalk];
  const { steps, seg, link, routeRemain } = snapshot;
  const place = `curSeg=${seg ?? "null"} curLink=${link ?? "null"} routeRemain=${routeRemain ?? "null"}m`;
  return [
    "## 路线",
    `steps=${steps.length} links=${countLinks(snapshot)} ${place}`,
    ...steps.flatMap(({ links = [], distance }, j) => [
      `[${j}] step (${links.length} links, ${distance.toFixed(0)}m)`,
      ...links.map((each, l) => linkLine(each, l) + (j === seg && l === link ? " <= current" : "")),
    ]),
  ];
}

const countLinks = ({ steps }: PlannerSnapshot) => steps.reduce((sum, { links }) => sum + (links?.length ?? 0), 0);
