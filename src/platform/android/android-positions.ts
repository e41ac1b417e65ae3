import { fillInMovement, type TimedFix } from "../browser/motion/fill-in-movement.ts";
import { toMapCoordinates } from "../browser/motion/map-coordinates.ts";
import { PlatformError } from "../channels.ts";
import { Listeners } from "../listeners.ts";
import type { Fix, PositionSource } from "../map/sdk/position-source.ts";
import type { Host } from "./host.ts";

const currentLimit = 9000;
/** A fix so old still tells where somebody is who asks. */
const freshness = 2000;

/** The phone's own positions, which go on in a pocket. One source in the host serves all who watch. */
export class AndroidPositions implements PositionSource {
  private readonly fixes = new Listeners<TimedFix>();
  private readonly failures = new Listeners<unknown>();
  private end: (() => void) | undefined;
  private last: TimedFix | undefined;

  constructor(private readonly host: Host) {}

  current() {
    if (this.last && Date.now() - this.last.timestamp < freshness) return Promise.resolve(this.last);
    return new Promise<Fix | undefined>((resolve) => {
      const settle = (fix?: Fix) => {
        clearTimeout(timer);
        stop();
        resolve(fix);
      };
      const timer = setTimeout(settle, currentLimit);
      const stop = this.watch(settle, () => settle());
    });
  }

  watch(hear: (fix: Fix) => void, fail?: (error: unknown) => void) {
    const endings = [this.fixes.add(hear), fail ? this.failures.add(fail) : () => {}];
    this.end ??= this.start();
    return () => {
      for (const leave of endings) leave();
      if (this.fixes.size > 0) return;
      this.end?.();
      this.end = undefined;
    };
  }

  private start() {
    const withMovement = fillInMovement();
    let isWatching = true;
    let stop = () => {};
    const end = () => {
      isWatching = false;
      stop();
    };
    const tell = async (fix: TimedFix) => {
      const converted = await toMapCoordinates(fix);
      if (!isWatching) return;
      this.last = withMovement(converted);
      this.fixes.tell(this.last);
    };
    const failed = (error: unknown) => isWatching && this.failures.tell(error);
    /** Whoever watches next tries again: the person may have changed their mind. */
    const refused = (error: unknown) => {
      if (this.end === end) this.end = undefined;
      failed(error);
      end();
    };
    const hear = (event: TimedFix | { readonly error: string }) => {
      if ("error" in event) failed(new PlatformError(event.error, "The phone knows no position"));
      else tell(event).catch(() => failed(new PlatformError("POSITION_UNAVAILABLE", "gcoord")));
    };
    // As a browser does, which asks the person by itself.
    this.host.call("host/permissions", "request", { kind: "locationWhenInUse" }).then(() => {
      if (isWatching) stop = this.host.listen("host/position_events", hear, refused);
    }, refused);
    return end;
  }
}
