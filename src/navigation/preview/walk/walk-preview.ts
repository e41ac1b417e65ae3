import { print } from "../../../core/print.ts";
import { compassName } from "../../../positioning/compass-name.ts";
import type { RouteInfo } from "../../../positioning/map-sdk/route-info.ts";
import type { Journey } from "../../guidance/journey/journey.ts";
import type { StepFacility } from "../../guidance/journey/step.ts";
import { analyzeLinks } from "../../guidance/way/analyze-links.ts";
import { buildPreviewSegments } from "./build-preview-segments.ts";
import { printPreviewSegment, type PreviewSegment } from "./preview-segment.ts";

export type WalkPreview = {
  readonly segments: readonly PreviewSegment[];
  /** Where one sets out: 东, 西北 … Empty when nobody knows. */
  readonly firstDirection: string;
};

const climbs: Readonly<Record<string, StepFacility>> = { 阶梯: "stairs", 扶梯: "escalator", 电梯: "elevator" };

/** Made of the same pieces as the guidance along that journey. */
export function previewWalk({ steps: sdkSteps, destinationLocation }: RouteInfo, { path }: Journey): WalkPreview {
  const { steps } = path.segments.find(({ type }) => type === "walking") ?? path.segments[0] ?? { steps: [] };
  const { line, subLinks } = analyzeLinks(steps);
  // Stairs are named by what is said before them. Where a way begins on some, only their end tells of them.
  const [, climb = ""] = /^(?:走完|出)(.+)$/.exec(sdkSteps[0]?.action ?? "") ?? [];
  const links = subLinks.map((link) =>
    link.step === 0 ? { ...link, facility: link.facility ?? climbs[climb] } : link,
  );
  const segments = buildPreviewSegments(links, destinationLocation);
  for (const segment of segments) print(() => `RoutePreviewScreen: ${printPreviewSegment(segment)}`);
  const bearing = line.settingOut(0);
  return { segments, firstDirection: bearing === undefined ? "" : compassName(bearing) };
}
