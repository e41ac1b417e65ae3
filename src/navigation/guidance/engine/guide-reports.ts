import * as z from "zod/mini";
import { numberIn, type ReportValues, textIn } from "../../../platform/report-values.ts";
import { optionalWhole } from "../../../positioning/map-sdk/map-fields.ts";
import { guidePoints } from "../way/link.ts";
import type { SdkProgress } from "../walk/sdk-progress.ts";

const rerouteSchema = z.object({ polyline: guidePoints, routeLength: optionalWhole, routeTime: optionalWhole });

/** Where the map SDK sees the walker; nothing when it doesn't say how far the next step is. Fails on values of a wrong kind. */
export function readProgress(info: ReportValues): SdkProgress | undefined {
  const whole = (name: string) => {
    const value = numberIn(info, name);
    return value === undefined ? undefined : Math.trunc(value);
  };
  const segmentRemain = whole("segmentRemainDistance");
  if (segmentRemain === undefined) return undefined;
  return {
    segmentRemain,
    routeRemain: whole("routeRemainDistance"),
    routeRemainTime: whole("routeRemainTime"),
    stepIndex: whole("currentSegmentIndex"),
    linkIndex: whole("currentLinkIndex"),
    iconTypeName: textIn(info, "iconTypeName"),
    roadName: textIn(info, "currentRoadName"),
    nextRoadName: textIn(info, "nextRoadName"),
  };
}

/** A new way in place of the last one. Fails on values of a wrong kind. */
export const readReroute = (route: unknown) => rerouteSchema.parse(route);
