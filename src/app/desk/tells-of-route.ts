import { stepFromRouteStep } from "../../navigation/guidance/journey/walking-journey.ts";
import { describeCrossingAhead } from "../../navigation/guidance/sentences/way-sentences.ts";
import { analyzeLinks } from "../../navigation/guidance/way/analyze-links.ts";
import type { SubLink } from "../../navigation/guidance/way/sub-link.ts";
import { isTurn } from "../../navigation/guidance/way/turn-direction.ts";
import type { RouteInfo } from "../../positioning/map-sdk/route-info.ts";
import { turnWords } from "../../positioning/spoken-measures.ts";

/** The pieces of a way at whose end something happens, each with its words, to be looked at on a map. */
export function tellsOfRoute({ steps }: Pick<RouteInfo, "steps">) {
  return analyzeLinks(steps.map(stepFromRouteStep)).subLinks.flatMap((piece) => {
    const title = wordsOf(piece);
    const end = piece.points.at(-1);
    return title && end ? [{ ...end, title }] : [];
  });
}

function wordsOf(piece: SubLink) {
  if (piece.crossing) return describeCrossingAhead({ dist: 0, subLink: piece });
  if (piece.category === "curve") return `${piece.acc > 0 ? "右" : "左"}弯道到此`;
  return isTurn(piece.boundary) ? turnWords[piece.boundary] : "";
}
