import { printed } from "../../../core/printed-form.ts";
import { printManeuver } from "../../guidance/commands/maneuver.ts";
import type { PlannerSnapshot } from "../../guidance/walk/planner-snapshot.ts";
import { formatDebugTime, orUnknown, quoted, type DebugSection } from "./debug-text.ts";
import { noWalk } from "./route-tab.ts";
import { historyLength, type PlannerEvent } from "./walking-debug-record.ts";

type Record = { readonly snapshot: PlannerSnapshot | undefined; readonly plannerEventHistory: readonly PlannerEvent[] };

/** One topic: on the screen under a heading, in a copy on one line behind a label. */
type Topic = { readonly heading: string; readonly lines: readonly string[]; readonly copy?: string };

const place = (at: { lat: number; lng: number }) => `(${at.lat.toFixed(6)}, ${at.lng.toFixed(6)})`;

function linkTopic({ seg = -1, link = -1, steps }: PlannerSnapshot) {
  const found = steps[seg]?.links?.[link];
  if (!found) return undefined;
  const { roadName, length, hasTrafficLight, formWay } = found;
  const values = [`len=${length.toFixed(0)}m`, `trafficLight=${hasTrafficLight}`, `formWay=${orUnknown(formWay)}`];
  return { road: quoted(roadName), values };
}

function positionTopic({ mode, gpsLat, gpsLng, gpsValid, attached, drift }: PlannerSnapshot): Topic {
  const fix = gpsLat === undefined || gpsLng === undefined ? undefined : { lat: gpsLat, lng: gpsLng };
  const age = attached && ((Date.now() - attached.timestamp.getTime()) / 1000).toFixed(1);
  return {
    heading: `双路位置 (mode=${mode ?? "?"})`,
    lines: [
      fix ? `GPS:    ${place(fix)}${gpsValid === false ? " [fallback]" : ""}` : "GPS:    (尚未收到位置)",
      attached ? `SDK吸附: ${place(attached)}  road=${attached.road || "-"}  t=${age}s` : "SDK吸附: (尚未收到吸附位置)",
      `偏离:   ${drift === undefined ? "--" : `drift=${drift.toFixed(1)}m`}`,
    ],
  };
}

function topicsOf(snapshot: PlannerSnapshot): readonly Topic[] {
  const { lastSegRemain, currentRoad, nextRoad, icon = "", maneuver, deviation, fired } = snapshot;
  const [seg, link, point] = [snapshot.seg, snapshot.link, snapshot.point].map(printed);
  const [routeRemain, segRemain, remainTime] = [snapshot.routeRemain, lastSegRemain, snapshot.remainTime].map(printed);
  const indexes = `seg=${seg} link=${link} point=${point}`;
  const underfoot = linkTopic(snapshot);
  const roads = [`cur=${quoted(currentRoad)} next=${quoted(nextRoad)}`, `icon=${icon}`];
  const turn = `maneuver=${printed(maneuver && printManeuver(maneuver))}`;
  const firstSound = `firstSound=${snapshot.firstSound}`;
  const order = [`prevSeg=${printed(snapshot.prevSeg)}`, `order=${printed(snapshot.order)}`];
  const crossing = [`info=${quoted(snapshot.info)}`, `beforeTurn=${snapshot.beforeTurn}`];
  const told = `fired=${printed(fired)}  (count=${fired.size})`;
  const walked = [`walked=${snapshot.walked}m`, `lastBroadcast=${snapshot.lastBroadcast}m`];
  const reset = [`initial=${snapshot.initial}m`, "pendingReset=false"];
  const away = `offRouteCount=${snapshot.offRouteCount}`;
  const stage = [`calibrating=${snapshot.calibrating}`, `stage=${snapshot.stage}`];
  return [
    {
      heading: "SDK 索引",
      lines: [
        indexes,
        `routeRemain=${routeRemain}m segRemain=${segRemain}  remainTime=${remainTime}s`,
        ...(underfoot ? [`当前 link: road=${underfoot.road}  ${underfoot.values.join("  ")}`] : []),
      ],
      copy:
        `SDK 索引        : ${indexes} routeRemain=${routeRemain}m lastSegRemain=${segRemain} remainTime=${remainTime}s` +
        (underfoot ? `\n当前 link       : road=${underfoot.road} ${underfoot.values.join(" ")}` : ""),
    },
    {
      heading: "SDK 路名/图标",
      lines: [roads[0]!, `${roads[1]}  ${turn}`],
      copy: `SDK 路名/图标   : ${roads.join(" ")} ${turn}`,
    },
    { heading: "播报改写状态", lines: [firstSound], copy: `播报改写状态    : ${firstSound}` },
    { heading: "段切换", lines: [order.join("  ")], copy: `段切换          : ${order.join(" ")}` },
    { heading: "段级过马路", lines: [crossing.join("  ")], copy: `段级过马路      : ${crossing.join(" ")}` },
    { heading: "子路口去重", lines: [told], copy: `子路口去重      : ${told}` },
    {
      heading: "保底距离",
      lines: [walked.join("  "), reset.join("  ")],
      copy: `保底距离        : ${[...walked, ...reset].join(" ")}`,
    },
    {
      heading: "几何 & 偏航 & 阶段",
      lines: [`heading偏差=${deviation?.toFixed(1) ?? "?"}°  ${away}`, stage.join("  ")],
      copy: `几何·偏航·阶段  : deviation=${printed(deviation)} ${away} ${stage.join(" ")}`,
    },
    positionTopic(snapshot),
  ];
}

const eventLine = ({ time, command }: PlannerEvent, gap: string) =>
  `[${formatDebugTime(time)}] ${command.type}  seg=${orUnknown(command.segIndex)} ` +
  `link=${orUnknown(command.linkIndex)}${gap}rawText=${quoted(command.soundText)}`;
const historyHeading = (events: readonly PlannerEvent[]) => `历史事件 (${events.length}/${historyLength})`;

export function plannerSections({ snapshot, plannerEventHistory: events }: Record): readonly DebugSection[] {
  if (!snapshot) return [{ lines: [noWalk] }];
  return [
    ...topicsOf(snapshot),
    { heading: historyHeading(events), lines: events.map((event) => eventLine(event, "  ")) },
  ];
}

export function plannerCopy({ snapshot, plannerEventHistory: events }: Record): readonly string[] {
  if (!snapshot) return ["## WalkingPlanner", noWalk];
  return [
    "## WalkingPlanner",
    ...topicsOf(snapshot).flatMap(({ copy }) => copy ?? []),
    "",
    `${historyHeading(events)}:`,
    ...events.map((event) => `  ${eventLine(event, " ")}`),
  ];
}
