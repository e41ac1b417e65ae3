import type { HeadingSource, Position, PositionSource } from "../map/map-channel.ts";
import { Listeners } from "../listeners.ts";

/** Stands where it is put, at first on the People's Square in Shanghai, and looks north. */
export class SimulatedPositioning {
  private position: Position = { latitude: 31.2304, longitude: 121.4737, accuracy: 8 };
  private heading = 0;
  private moves = new Listeners<Position>();
  private turns = new Listeners<number>();

  setPosition(position: Position) {
    this.position = position;
    this.moves.tell(position);
  }

  setHeading(degrees: number) {
    this.heading = ((degrees % 360) + 360) % 360;
    this.turns.tell(this.heading);
  }

  readonly positions: PositionSource = {
    current: async () => ({ address: addressOf(this.position), ...this.position }),
    watch: (listener) => repeated(1000, () => listener(this.position), this.moves.add(listener)),
  };

  readonly headings: HeadingSource = (listener) =>
    repeated(100, () => listener(this.heading), this.turns.add(listener));
}

/** A place without a given address is named by where it lies. */
const addressOf = ({ latitude, longitude }: Position) =>
  `北纬${latitude.toFixed(4)}度，东经${longitude.toFixed(4)}度（模拟地址）`;

function repeated(period: number, tell: () => void, endChanges: () => void) {
  queueMicrotask(tell);
  const timer = setInterval(tell, period);
  return () => {
    clearInterval(timer);
    endChanges();
  };
}
