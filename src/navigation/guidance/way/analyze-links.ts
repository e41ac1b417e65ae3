import type { Step } from "../journey/step.ts";
import { buildSubLinks, wayLine } from "./build-sub-links.ts";
import { annotateLinks, facilitiesByStep } from "./facilities.ts";
import type { Link } from "./link.ts";
import { linkTurnEvents, type LinkTurnEvent } from "./link-turn-events.ts";
import type { SubLink } from "./sub-link.ts";
import type { WayLine } from "./way-line.ts";

/** All that the guidance needs to know of a way, made once when the way arrives. */
export type LinkAnalysis = {
  readonly line: WayLine;
  readonly subLinks: readonly SubLink[];
  /** Steps without links have none. */
  readonly subLinksByStep: readonly (readonly SubLink[])[];
  readonly linksByStep: readonly (readonly Link[])[];
  readonly linkTurnsByStep: readonly (readonly LinkTurnEvent[])[];
};

export function analyzeLinks(steps: readonly Step[]): LinkAnalysis {
  const line = wayLine(steps);
  const linksByStep = annotateLinks(steps, facilitiesByStep(steps));
  const subLinks = buildSubLinks(steps, line).map((piece): SubLink => {
    const { roadName, facility, facilityAction } = linksByStep[piece.step]![piece.link]!;
    return { ...piece, road: roadName, facility, facilityAction: piece.linkEnd ? facilityAction : undefined };
  });
  const subLinksByStep = steps.map((_, step) => subLinks.filter((piece) => piece.step === step));
  return { line, subLinks, subLinksByStep, linksByStep, linkTurnsByStep: linkTurnEvents(steps) };
}
