import { print } from "../core/print.ts";

/** Who may need a sensor: the pages of travelling, and the guidance. It runs while one of them does. */
export class SensorWish {
  private travel = false;
  private navigation = false;

  constructor(
    private readonly owner: string,
    private readonly changed: (isWanted: boolean) => void,
  ) {}

  get isWanted() {
    return this.travel || this.navigation;
  }

  setTravelActive = (isActive: boolean) => this.set("travel", isActive);
  setNavigationActive = (isActive: boolean) => this.set("navigation", isActive);

  describe() {
    return `travel=${this.travel}, nav=${this.navigation}`;
  }

  private set(who: "travel" | "navigation", isActive: boolean) {
    if (isActive === this[who]) return;
    const wasWanted = this.isWanted;
    this[who] = isActive;
    print(`${this.owner}: _${who}Active → ${isActive}`);
    if (this.isWanted !== wasWanted) this.changed(this.isWanted);
  }
}

/** One page hands a sensor on to the next one: it is switched off only if nobody wants it a moment later. */
export const handOver = () => new Promise((resolve) => setTimeout(resolve, 300));
