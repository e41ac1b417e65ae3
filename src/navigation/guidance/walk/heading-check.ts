import { print } from "../../../core/print.ts";
import { bearingTo, distanceTo, normalizeAngle } from "../../../positioning/distance-and-bearing.ts";
import type { LatLng } from "../../../positioning/map-sdk/lat-lng.ts";
import type { GuidanceCommand } from "../commands/guidance-command.ts";
import type { WayLine } from "../way/way-line.ts";

/** A walker on the way: metres along it and beside it, and how exact the position is. */
export type PlaceOnWay = {
  readonly line: WayLine;
  readonly along: number;
  readonly aside: number;
  readonly accuracy: number;
};
/** A walker who makes for a place: the way's start, or the goal. */
export type PlaceBeforeGoal = { readonly here: LatLng; readonly goal: LatLng; readonly accuracy: number };

/** Within this angle, one faces the way. */
export const rightAngle = 15;
const pause = 3000;
/** Metres along the way whose directions are all right: nobody knows exactly where a corner is. */
const around = 10;
/** Who has walked so far along the way with the phone pointing elsewhere carries it that way, as in a pocket. */
const carried = 15;
/** Positions waver: less isn't going back. */
const wavering = 8;

/** Tells a walker who faces another way than the one to go. */
export class HeadingCheck {
  /** The user's settings, and whether it is the time for alerts: not while calibrating or while the page is hidden. */
  alertAngle = 45;
  private isOn = true;
  private isAlerted = false;
  private lastAlert = -Infinity;
  private deviation = 0;
  /** Metres along the way: where the first alert was given, and how far the walker has come since. */
  private stretch = { from: 0, to: 0 };

  constructor(
    private readonly emit: (command: GuidanceCommand) => void,
    /** In milliseconds. */
    private readonly now = () => performance.now(),
  ) {}

  /** Switched off, it forgets that anything was wrong. */
  setOn(isOn: boolean) {
    if (isOn === this.isOn) return;
    this.isOn = isOn;
    this.isAlerted = false;
    this.lastAlert = -Infinity;
  }

  /** The next alert waits until some time after the last one has been heard. */
  alertEnded() {
    if (this.isAlerted) this.lastAlert = this.now();
  }

  /** How far the way lies to the right of where the walker faces; none where that would be chance. */
  turnTo(heading: number, place: PlaceOnWay | PlaceBeforeGoal): number | undefined {
    const deviation = "line" in place ? deviationFromWay(heading, place) : deviationFromGoal(heading, place);
    if (deviation !== undefined && this.isOn) this.check(deviation, place);
    return deviation;
  }

  private check(deviation: number, place: PlaceOnWay | PlaceBeforeGoal) {
    this.deviation = deviation;
    const angle = Math.abs(deviation);
    if (angle < rightAngle) {
      if (this.isAlerted) this.emit({ type: "headingCorrect", later: () => this.correct() });
      this.isAlerted = false;
      this.lastAlert = -Infinity;
    } else if (angle >= this.alertAngle) {
      if (!this.isAlerted && "line" in place) this.stretch = { from: place.along, to: place.along };
      const isKnown = this.isAlerted && this.isOnlyThePhone(place);
      this.isAlerted = true;
      if (isKnown || this.now() - this.lastAlert < pause) return;
      this.lastAlert = this.now();
      print(() => `WalkingPlanner: heading deviation triggered (angleDiff=${angle.toFixed(1)}°)`);
      this.emit({ type: "headingDeviation", dev: deviation, later: () => this.wrong() });
    }
  }

  private correct(): GuidanceCommand | undefined {
    return this.isAlerted ? undefined : { type: "headingCorrect" };
  }

  private wrong(): GuidanceCommand | undefined {
    return this.isAlerted ? { type: "headingDeviation", dev: this.deviation } : undefined;
  }

  /** The walker goes on rightly all the same. Before a goal there is nobody who goes on: one alert for each turn away. */
  private isOnlyThePhone(place: PlaceOnWay | PlaceBeforeGoal) {
    if (!("line" in place)) return true;
    const { along } = place;
    if (along < this.stretch.to - wavering || hasLeftWay(place)) this.stretch = { from: along, to: along };
    this.stretch.to = Math.max(this.stretch.to, along);
    return this.stretch.to - this.stretch.from >= carried;
  }
}

/** So near, the direction to the goal depends on the error of the position. */
function deviationFromGoal(heading: number, { here, goal, accuracy }: PlaceBeforeGoal) {
  return distanceTo(here, goal) > accuracy ? normalizeAngle(bearingTo(here, goal) - heading) : undefined;
}

const hasLeftWay = ({ aside, accuracy }: PlaceOnWay) => aside > around && aside > accuracy;

/**
 * Compared with the nearest of the directions that the way takes around here, and with all that lies between them: one
 * turns through it. Who has left the way, as after a missed turn, is compared only with what lies ahead.
 */
function deviationFromWay(heading: number, place: PlaceOnWay) {
  const { line, along } = place;
  const ahead = line.directionsBetween(along, along + around);
  const directions =
    hasLeftWay(place) && ahead.length > 0 ? ahead : line.directionsBetween(along - around, along + around);
  let nearest: number | undefined;
  directions.forEach((direction, i) => {
    const deviation = normalizeAngle(direction - heading);
    if (nearest === undefined || Math.abs(deviation) < Math.abs(nearest)) nearest = deviation;
    if (i > 0 && isBetween(heading, directions[i - 1]!, direction)) nearest = 0;
  });
  return nearest;
}

function isBetween(heading: number, from: number, to: number) {
  const [turned, whole] = [normalizeAngle(heading - from), normalizeAngle(to - from)];
  return Math.sign(turned) === Math.sign(whole) && Math.abs(turned) <= Math.abs(whole);
}
