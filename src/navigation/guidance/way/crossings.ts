import { isNamed } from "../../../positioning/map-sdk/road-name.ts";
import { formWays, type Link } from "./link.ts";
import type { SubLink } from "./sub-link.ts";

/** From this bend on, one turns while crossing. */
const turningAngle = 15;

export type Crossing = Pick<SubLink, "crossing" | "tl" | "n" | "type">;
const noCrossing: Crossing = { crossing: false, tl: false, n: 0, type: "none" };

/** The links that end at traffic lights, and how many roads inside the junction follow. */
export function litCrossings(links: readonly Link[]): ReadonlyMap<number, number> {
  const crossings = new Map<number, number>();
  let afterLight = false;
  links.forEach((link, i) => {
    let roads = 0;
    while (links[i + 1 + roads]?.formWay === formWays.insideJunction) roads++;
    if (link.hasTrafficLight) {
      afterLight = true;
      crossings.set(i, Math.max(1, roads));
    } else if (afterLight && link.formWay === formWays.insideJunction && roads > 0) crossings.set(i, roads);
    else afterLight = false;
  });
  return crossings;
}

type PieceEnd = {
  /** How many roads are crossed here by traffic lights, if any. */
  readonly lights: number | undefined;
  readonly link: Link;
  readonly nextLink: Link | undefined;
  readonly nextPiece: SubLink | undefined;
  /** The link ends here and the way goes straight on. */
  readonly isStraightOn: boolean;
  readonly bend: number;
};

/** How a street is crossed where a piece ends. */
export function crossingAt({ lights, link, nextLink, nextPiece, isStraightOn, bend }: PieceEnd): Crossing {
  const isTurning = Math.abs(bend) >= turningAngle;
  const intoJunction = nextPiece?.formWay === formWays.insideJunction;
  if (lights !== undefined) {
    const type = !nextPiece ? "uncertain" : !isTurning ? "crossAndTurn" : intoJunction ? "turnAndCross" : "uncertain";
    return { crossing: true, tl: true, n: lights, type };
  }
  if (!isStraightOn || !meetsRoad(link, nextLink)) return noCrossing;
  const tl = link.hasTrafficLight;
  const straightOn = intoJunction || tl ? "crossAndTurn" : "passby";
  const type = !isTurning ? straightOn : intoJunction ? "turnAndCross" : "uncertain";
  return { crossing: true, tl, n: tl ? 1 : 0, type };
}

/** Without lights, the kinds of road and their names tell. */
function meetsRoad(link: Link, next: Link | undefined) {
  const { mainRoad, insideJunction, sideRoad } = formWays;
  if (link.formWay === mainRoad || link.formWay === sideRoad) return true;
  if (!next) return false;
  if (next.formWay === mainRoad || next.formWay === insideJunction || next.formWay === sideRoad) return true;
  if (link.formWay === insideJunction) return false;
  return isNamed(link.roadName) && isNamed(next.roadName) && link.roadName !== next.roadName;
}
