import { print } from "../../../../core/print.ts";
import type { LocationData } from "../../../../positioning/map-sdk/location-data.ts";
import type { GuidanceCommand } from "../../commands/guidance-command.ts";
import { OffRouteCheck } from "./off-route-check.ts";
import type { WalkerOnWay } from "./walker-on-way.ts";

type Surroundings = {
  readonly emit: (command: GuidanceCommand | undefined) => void;
  readonly walker: Pick<WalkerOnWay, "aside" | "astray">;
  /** Has the map SDK plan a new way. Fails when it can't be asked. */
  readonly reroute: () => Promise<void>;
  /** It couldn't be asked. */
  readonly onFailed: () => void;
  /** In milliseconds. */
  readonly now: () => number;
};

/** Notices who has left the way, tells them, and has another one planned. */
export class NewWays {
  readonly check: OffRouteCheck;
  /** One is wanted as soon as the map SDK, too, knows where the walker is. */
  private isOwed = false;

  constructor(private readonly surroundings: Surroundings) {
    this.check = new OffRouteCheck(surroundings.now);
  }

  judge(location: LocationData) {
    const { walker } = this.surroundings;
    const verdict = this.check.judge(location, walker.astray);
    if (verdict === "left") print(() => `WalkingPlanner: off-route detected, ${walker.aside.toFixed(1)}m`);
    return verdict;
  }

  find() {
    if (!this.check.hasNoWay) this.tell();
    this.ask();
  }

  findSoon() {
    this.isOwed = true;
  }

  /** Each position reaches the map SDK, too. */
  located() {
    if (this.isOwed) this.ask();
  }

  /** The old way counts again, and is left once more when the walker stays away from it. */
  failed() {
    this.check.hasNoWay = true;
    this.tell();
  }

  /** Also when no new way could be found. */
  readonly astray = (): GuidanceCommand | undefined => {
    if (!this.check.isAway) return undefined;
    return {
      type: "offRoute",
      dist: this.surroundings.walker.aside,
      hasNoWay: this.check.hasNoWay,
      later: this.astray,
    };
  };

  private tell() {
    if (this.check.isDue()) this.surroundings.emit(this.astray());
  }

  private ask() {
    this.isOwed = false;
    this.surroundings.reroute().catch(this.surroundings.onFailed);
  }
}
