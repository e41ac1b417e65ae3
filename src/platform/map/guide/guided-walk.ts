import type { LatLng } from "../engine/geometry.ts";
import type { Route } from "../engine/route.ts";
import { paced } from "../sdk/paced.ts";
import { SteadyTimers } from "../../workers/steady-timers.ts";
import type { Fix, PositionSource } from "../sdk/position-source.ts";
import { WalkGuide } from "./walk-guide.ts";
import type { TellWalkNavi } from "./walk-navi-channel.ts";

const second = 1000;
/** After so many seconds without a position the phone is asked for one: at rest some tell nothing by themselves. */
const patience = 4;

type Surroundings = {
  /** The way from the first place to the goal, or from where the walker is by now. */
  readonly plan: (from: LatLng, isFirst: boolean) => Promise<Route | undefined>;
  readonly positions: PositionSource;
  readonly tell: TellWalkNavi;
  /** Hears of each new way after its report, and of each position before its own. */
  readonly onRoute: (route: Route) => void;
  readonly onFix: (fix: Fix) => void;
};

/** One walk from its start until it is ended: brings the guide its ways and its seconds. */
export class GuidedWalk {
  readonly guide: WalkGuide;
  private last: Fix | undefined;
  private heardAt = Date.now();
  private isAsking = false;
  private plans = 0;
  private readonly endings: (() => void)[] = [];

  constructor(
    private readonly from: LatLng,
    private readonly surroundings: Surroundings,
  ) {
    this.guide = new WalkGuide((name, values) => {
      surroundings.tell(name, values);
      if (name === "onArrivedDestination") this.end();
    });
  }

  begin() {
    const { hear, end } = paced(second, (fix: Fix) => this.hear(fix));
    // Satellites are lost in a pocket, too.
    const { repeat } = new SteadyTimers();
    this.endings.push(
      repeat(second, () => this.miss()),
      end,
      this.surroundings.positions.watch(hear),
    );
    void this.plan(this.from, true);
  }

  /** From where the walker is. */
  recalculate() {
    if (!this.guide.isOver) void this.plan(this.last ?? this.from, false);
  }

  end() {
    this.guide.end();
    for (const end of this.endings.splice(0)) end();
  }

  /** A later plan takes the place of one that isn't ready yet. */
  private async plan({ latitude, longitude }: LatLng, isFirst: boolean) {
    const plan = ++this.plans;
    const route = await this.surroundings.plan({ latitude, longitude }, isFirst).catch(() => undefined);
    if (plan !== this.plans || this.guide.isOver) return;
    this.guide.follow(route);
    if (route && !this.guide.isOver) this.surroundings.onRoute(route);
  }

  private hear(fix: Fix) {
    if (this.guide.isOver) return;
    this.last = fix;
    this.heardAt = Date.now();
    if (!this.guide.hasStarted) return;
    this.surroundings.onFix(fix);
    this.guide.second(fix);
  }

  private miss() {
    const silence = Date.now() - this.heardAt;
    if (silence < second * 1.5) return;
    this.guide.second(undefined);
    if (silence > patience * second) void this.ask();
  }

  private async ask() {
    if (this.isAsking || this.guide.isOver) return;
    this.isAsking = true;
    const fix = await this.surroundings.positions.current().catch(() => undefined);
    this.isAsking = false;
    if (fix) this.hear(fix);
  }
}
