import { print } from "../print.ts";
import { printed } from "../printed-form.ts";
import type { AppEventBusService } from "./app-event-bus-service.ts";
import { DomainEvent } from "./app-event.ts";

const pause = 60_000;

/** Reports that a feature was started: once a minute, however often that happens. */
export class StartReport {
  private last = -Infinity;

  constructor(
    private readonly events: Pick<AppEventBusService, "publishEvent">,
    /** For the log. */
    private readonly owner: string,
  ) {}

  /** Nobody waits for it. */
  publish(name: string, data?: DomainEvent["data"]) {
    const now = performance.now();
    if (now - this.last < pause) return;
    this.last = now;
    this.events
      .publishEvent(new DomainEvent(name, data))
      .catch((error: unknown) => print(() => `${this.owner}: publishEvent(${name}) 失败 - ${printed(error)}`));
  }
}
