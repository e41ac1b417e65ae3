import { normalizeAngle } from "../../../../positioning/distance-and-bearing.ts";
import type { GuidanceCommand } from "../../commands/guidance-command.ts";
import { HeadingCheck, type PlaceBeforeGoal, type PlaceOnWay, rightAngle } from "./heading-check.ts";
import type { WalkerOnWay } from "../whereabouts/walker-on-way.ts";

/** Until the map SDK leads, or for so many milliseconds, nobody is told that they face the wrong way. */
const settling = 4000;
/** Degrees by which the deviation must change until the page hears of it. */
const visibleTurn = 5;
/** So little is no turn; then the heading is looked at only now and then, in milliseconds. */
const noticeableTurn = 2;
const restingPause = 400;
/** In metres. */
const progressOnWay = 15;

const isRight = (deviation: number | undefined) => deviation === undefined || Math.abs(deviation) < rightAngle;

/** Compares where a walker faces with where the way leads, for their ears and for the page. */
export class Facing {
  /** How far the way lies to the right of it; none where that would be chance. */
  deviation: number | undefined;
  isHidden = false;
  /** The user's settings. */
  isAlertWanted = true;
  private shown: number | undefined;
  private settledAt = 0;
  private turnedAt = -Infinity;
  /** The metres to the way's end where they seemed to leave its direction. */
  private strayedAt: number | undefined;
  readonly check: HeadingCheck;

  constructor(
    emit: (command: GuidanceCommand) => void,
    /** In milliseconds. */
    private readonly now: () => number,
    private readonly walker: WalkerOnWay,
  ) {
    this.check = new HeadingCheck(emit, now);
  }

  get isRight() {
    return isRight(this.deviation);
  }

  settle() {
    this.settledAt = this.now() + settling;
  }

  settled() {
    this.settledAt = 0;
  }

  /** `isTime`: they are on the way, or on their way to its start. */
  allowAlerts(isTime: boolean) {
    this.check.setOn(isTime && this.isAlertWanted && !this.isHidden && this.now() >= this.settledAt);
  }

  /** False when that is no news: a compass tells ten times a second, also while nobody turns. */
  turnTo(heading: number) {
    const time = this.now();
    const isStill = Math.abs(normalizeAngle(heading - (this.walker.heading ?? Infinity))) < noticeableTurn;
    this.walker.turnTo(heading);
    if (isStill && time - this.turnedAt < restingPause) return false;
    this.turnedAt = time;
    return true;
  }

  compareWith(place: PlaceOnWay | PlaceBeforeGoal | undefined) {
    const heading = place && "line" in place ? this.walker.facing : this.walker.heading;
    this.deviation = place && heading !== undefined ? this.check.turnTo(heading, place) : undefined;
  }

  /** The page shows something else. */
  get isNews() {
    const turned = Math.abs((this.deviation ?? 0) - (this.shown ?? 0));
    return this.isRight !== isRight(this.shown) || turned >= visibleTurn;
  }

  show() {
    return (this.shown = this.deviation);
  }

  /** Whoever gets on along the way goes along it, whatever the phone says. */
  goesElsewhere(routeRemain: number) {
    const { onWay, course } = this.walker;
    if (!onWay || !this.check.goesElsewhere(course, onWay)) {
      this.strayedAt = undefined;
      return false;
    }
    this.strayedAt = Math.max(this.strayedAt ?? routeRemain, routeRemain);
    return this.strayedAt - routeRemain < progressOnWay;
  }
}
