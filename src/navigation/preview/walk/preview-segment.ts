import type { DestinationSide } from "../../guidance/journey/journey.ts";
import type { StepFacility } from "../../guidance/journey/step.ts";
import type { SubLink } from "../../guidance/way/sub-link.ts";
import type { LinkTurnDirection } from "../../guidance/way/turn-direction.ts";

/** A stretch of a walk as one learns it at home: a sentence, and the pieces by which the guidance will lead along it. */
export type PreviewSegment = {
  /** Where it leads: 东, 西北 … */
  readonly directionWord: string;
  readonly roadName?: string | undefined;
  readonly facility?: StepFacility | undefined;
  /** Whole metres. */
  readonly distance: number;
  readonly endTurn?: Exclude<LinkTurnDirection, "straight"> | undefined;
  /** What one comes onto, or off, at its end. */
  readonly transitionText?: string | undefined;
  readonly instruction: string;
  readonly links: readonly SubLink[];
  /** Only the last stretch knows it. */
  readonly destinationSide: DestinationSide;
};

export function printPreviewSegment(segment: PreviewSegment) {
  const { directionWord, roadName = "", facility, distance, endTurn, transitionText = "" } = segment;
  return (
    `GuideStep(orient=${directionWord} road="${roadName}" facility=${facility ?? "-"} len=${distance}m ` +
    `turn=${endTurn ?? "-"} action="${transitionText}" side=${segment.destinationSide} ` +
    `subLinks=${segment.links.length} instruction="${segment.instruction}")`
  );
}
