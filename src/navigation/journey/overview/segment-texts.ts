import { formatDurationText, formatRouteDistance } from "../../../positioning/spoken-measures.ts";
import type { Journey, Path, Segment } from "../../guidance/journey/journey.ts";
import type { TransitInfo } from "../../guidance/journey/transit-info.ts";
import { directionText, lineText, ownLineOf, stopCountOf } from "../riding/ride-texts.ts";

/** A station with the entrance or exit to use, unless its name tells it already. */
const withDoor = (station: string, door: string | undefined) =>
  door && !station.includes(door) ? `${station}(${door})` : station;

export function pathParts({ distance, duration, walkingDistance = 0, transferCount = 0 }: Path): readonly string[] {
  return [
    `全程${formatRouteDistance(distance)}`,
    `预计${formatDurationText(duration)}`,
    ...(walkingDistance > 0 ? [`步行${formatRouteDistance(walkingDistance)}`] : []),
    ...(transferCount > 0 ? [`换乘${transferCount}次`] : []),
  ];
}

export type SegmentText = { readonly title: string; readonly lines: readonly string[]; readonly spoken: string };

export function walkText({ path, destinationName }: Journey, index: number): SegmentText {
  const { distance, duration, purpose } = path.segments[index]!;
  const next = path.segments[index + 1]?.transit;
  const target = next ? withDoor(next.departureStop.name, next.entranceName) : destinationName;
  const detail = `步行${formatRouteDistance(distance)}至${target}，预计${formatDurationText(duration)}`;
  const titles: { readonly [Purpose in NonNullable<Segment["purpose"]>]?: string } = {
    transfer: "换乘步行",
    stationTransfer: "地铁站内步行",
  };
  const title = index === 0 ? "从我的位置出发" : ((purpose && titles[purpose]) ?? "步行");
  return { title, lines: [detail], spoken: title === "步行" ? detail : `${title}，${detail}` };
}

export function rideText(ride: TransitInfo, seconds: number): SegmentText {
  const isSubway = ride.type === "subway";
  const count = stopCountOf(ride);
  const way = [
    directionText(ride),
    count > 1 && `共${count}站`,
    seconds > 0 && `预计${formatDurationText(seconds)}`,
  ].filter(Boolean);
  const exit = isSubway && ride.exitName ? `，从${ride.exitName}出站` : "";
  const lines = [
    `${withDoor(ride.departureStop.name, isSubway ? ride.entranceName : undefined)} 上车`,
    way.join("，"),
    `${ride.arrivalStop.name} 下车${exit}`,
  ].filter(Boolean);
  const choice = (ride.alternatives?.length ?? 0) > 1 ? "，可切换其他线路" : "";
  return { title: `搭乘${lineText(ownLineOf(ride))}${choice}`, lines, spoken: lines.join("，") };
}
