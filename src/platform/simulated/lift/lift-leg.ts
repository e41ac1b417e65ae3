/** How a lift drives: its full speed in m/s, its strongest pull in m/s², and the seconds in which the pull grows and fades. */
export type LiftKind = { readonly speed: number; readonly pull: number; readonly softness: number };

/** Each speeds up for 2 to 4 seconds. */
export const liftKinds = {
  老电梯: { speed: 0.6, pull: 0.5, softness: 0.8 },
  住宅电梯: { speed: 1, pull: 0.6, softness: 0.7 },
  普通电梯: { speed: 1.6, pull: 0.8, softness: 0.7 },
  快速电梯: { speed: 2.5, pull: 1, softness: 0.8 },
  高楼电梯: { speed: 4, pull: 1.1, softness: 0.4 },
} satisfies Record<string, LiftKind>;

export type LiftKindName = keyof typeof liftKinds;

/** Metres above where it stood, and the pull that is felt in m/s², upwards. */
export type LiftMoment = { readonly climbed: number; readonly pull: number };

/** From one stop to the next, down for negative metres. */
export class LiftLeg {
  readonly seconds: number;
  private readonly speed: number;
  private readonly speedingUp: number;

  constructor(
    readonly metres: number,
    private readonly kind: LiftKind,
  ) {
    const way = Math.abs(metres);
    const { pull, softness } = kind;
    // A short way ends before the full speed is reached.
    const highest = (pull / 2) * (Math.sqrt(softness ** 2 + (4 * way) / pull) - softness);
    this.speed = Math.min(kind.speed, highest);
    this.speedingUp = this.speed / pull + softness;
    this.seconds = this.speedingUp + way / this.speed;
  }

  at(seconds: number): LiftMoment {
    const way = Math.abs(this.metres);
    const side = Math.sign(this.metres);
    const left = this.seconds - seconds;
    if (seconds <= 0) return { climbed: 0, pull: 0 };
    if (left <= 0) return { climbed: this.metres, pull: 0 };
    if (seconds < this.speedingUp) {
      const { climbed, pull } = this.start(seconds);
      return { climbed: climbed * side, pull: pull * side };
    }
    // It slows down as it has started, seen from the end.
    if (left < this.speedingUp) {
      const { climbed, pull } = this.start(left);
      return { climbed: (way - climbed) * side, pull: -pull * side };
    }
    const { speed, speedingUp } = this;
    return { climbed: speed * (seconds - speedingUp / 2) * side, pull: 0 };
  }

  private start(seconds: number): LiftMoment {
    const { pull, softness } = this.kind;
    const { speed, speedingUp } = this;
    if (seconds < softness) {
      return { climbed: (pull * seconds ** 3) / softness / 6, pull: (pull * seconds) / softness };
    }
    const even = seconds - softness;
    if (seconds <= speedingUp - softness) {
      return { climbed: pull * (softness ** 2 / 6 + (softness * even) / 2 + even ** 2 / 2), pull };
    }
    const left = speedingUp - seconds;
    return {
      climbed: (speed * speedingUp) / 2 - speed * left + (pull * left ** 3) / softness / 6,
      pull: (pull * left) / softness,
    };
  }
}
