import { LiftLeg, liftKinds, type LiftKindName } from "./lift-leg.ts";

const metresPerFloor = 3;
/** How long the doors stay open, in milliseconds. */
const halt = 6000;

/** The car in which the phone may stand. Its rides follow one another. */
export class SimulatedLift {
  kind: LiftKindName = "普通电梯";
  private rides: { readonly begin: number; readonly from: number; readonly leg: LiftLeg }[] = [];

  /** Up for positive floors, down for negative ones. Answers when the car will stand. */
  ride(floors: number, now: number) {
    const last = this.rides.at(-1);
    const lastEnd = last ? last.begin + last.leg.seconds * 1000 : -Infinity;
    const leg = new LiftLeg(floors * metresPerFloor, liftKinds[this.kind]);
    const begin = lastEnd > now ? lastEnd + halt : now;
    this.rides = [...this.rides.slice(-8), { begin, from: last ? last.from + last.leg.metres : 0, leg }];
    return begin + leg.seconds * 1000;
  }

  /** Metres above the ground, and the pull that is felt in m/s², upwards. */
  at(now: number) {
    const ride = this.rides.findLast(({ begin }) => begin <= now) ?? this.rides[0];
    if (!ride) return { height: 0, pull: 0 };
    const { climbed, pull } = ride.leg.at((now - ride.begin) / 1000);
    return { height: ride.from + climbed, pull };
  }
}
