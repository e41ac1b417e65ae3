import type { GuidanceCommand } from "../../commands/guidance-command.ts";
import { directionPhrase } from "../../../../positioning/spoken-measures.ts";
import { rightAngle } from "./heading-check.ts";
import { Insistence } from "../insistence.ts";

/** Milliseconds: the compass may need a moment, and a person, too. */
const compassWait = 200;
const firstHint = 4000;
/** Degrees: who turns the phone hears how far it still is. */
const noticeableTurn = 15;
/** Metres along the way after which it is clear that the walker has found it: the phone may be in a pocket. */
const foundAfter = 15;
/** A turn so near can't wait for that: a few metres are enough. */
const nearTurn = { ahead: 15, foundAfter: 5 };

/** At a way's start, has the walker turn until the phone points along it. */
export class Calibration {
  isRunning = false;
  /** The journey's first words are still to be said, and come with it. */
  greets = true;
  /** Where the way sets out, seen from where the phone points; positive to the right. */
  private deviation: number | undefined;
  private greetBy: number | undefined;
  private beganAt = 0;
  /** The end is news: they were asked to turn, or had to. Whoever faces a new way already only hears of the way. */
  isAwaited = false;
  private readonly insistence: Insistence;
  private begunAt: number | undefined;

  constructor(
    private readonly emit: (command: GuidanceCommand) => void,
    /** In milliseconds. */
    private readonly now: () => number,
  ) {
    this.insistence = new Insistence(noticeableTurn, now);
  }

  begin(deviation: number | undefined) {
    const { greets } = this;
    this.isRunning = true;
    this.greets = false;
    this.deviation = deviation;
    this.begunAt = undefined;
    this.beganAt = this.now();
    this.isAwaited = greets || deviation === undefined || Math.abs(deviation) >= rightAngle;
    this.insistence.forget();
    this.greetBy = greets ? this.now() + compassWait : undefined;
    if (deviation !== undefined) this.greet();
  }

  end() {
    this.isRunning = false;
    this.greetBy = undefined;
  }

  /** True once the phone points along the way. */
  turnTo(deviation: number) {
    this.deviation = deviation;
    this.greet();
    return Math.abs(deviation) < rightAngle;
  }

  /** True once the walker has gone along the way for a while. */
  walkTo(routeRemain: number, toNextPlace: number) {
    this.begunAt = Math.max(this.begunAt ?? routeRemain, routeRemain);
    const enough = toNextPlace <= nearTurn.ahead ? nearTurn.foundAfter : foundAfter;
    return this.begunAt - routeRemain >= enough;
  }

  /** Each second. */
  tick() {
    if (this.greetBy !== undefined && this.now() >= this.greetBy) this.greet();
    const hint = this.hint();
    if (!hint || this.now() - this.beganAt < firstHint || !this.insistence.isDue(this.deviation!)) return;
    this.insistence.tell(this.deviation!);
    this.emit(hint);
  }

  sentenceEnded() {
    this.insistence.heard();
  }

  /** How far the phone still has to be turned. */
  readonly hint = (): GuidanceCommand | undefined => {
    if (!this.isRunning || this.deviation === undefined || Math.abs(this.deviation) < rightAngle) return undefined;
    return { type: "calibrationHint", dev: this.deviation, later: this.hint };
  };

  private greet() {
    if (this.greetBy === undefined) return;
    this.greetBy = undefined;
    this.emit(this.greeting());
  }

  private readonly greeting = (): GuidanceCommand => {
    const dir = this.deviation === undefined ? undefined : directionPhrase(this.deviation);
    return { type: "calibrationStart", dir, later: this.greeting };
  };
}
