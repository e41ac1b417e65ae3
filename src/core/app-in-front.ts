import { Listeners } from "../platform/listeners.ts";
import type { System } from "../platform/phone/system.ts";
import type { Shown } from "./shown.ts";

/** After a question of the system's own the app is back within this time, in milliseconds, or it has been left. */
const returnLimit = 1000;

/** Whether the app is before the user. What the system itself asks (a permission, a file) doesn't hide it. */
export class AppInFront implements Shown {
  isShown: boolean;
  private readonly changes = new Listeners<boolean>();
  private returnTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly system: System) {
    this.isShown = this.isOpen;
    system.onLifecycleChange(() => this.follow());
    system.questions.onAnswered(() => {
      clearTimeout(this.returnTimer);
      this.returnTimer = setTimeout(() => this.follow(), returnLimit);
    });
  }

  onChange = (listener: (isShown: boolean) => void) => this.changes.add(listener);

  /** A glance at the notifications or the list of apps leaves it where it is. */
  private get isOpen() {
    const { lifecycleState } = this.system;
    return lifecycleState === "resumed" || lifecycleState === "inactive";
  }

  private follow() {
    const { isOpen } = this;
    if (isOpen === this.isShown || (!isOpen && this.system.questions.isAsking)) return;
    this.isShown = isOpen;
    this.changes.tell(isOpen);
  }
}
