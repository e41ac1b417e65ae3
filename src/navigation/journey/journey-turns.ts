import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import { withTimeLimit } from "../../platform/waiting/time-limit.ts";
import type { LocationProvider } from "../../positioning/location-provider.ts";

/** Nobody waits longer for the end of a journey. */
const patience = 10_000;

type Ending = Pick<LocationProvider, "disableBackgroundLocation">;

/** One journey at a time: the next one begins when nothing of the last one runs any more. */
export class JourneyTurns {
  private last: Promise<void> = Promise.resolve();
  private newest: object | undefined;

  constructor(private readonly provider: Ending) {}

  /** Over when this journey may begin. */
  async take(journey: object) {
    this.newest = journey;
    await this.last;
  }

  /** Never fails. The positions go on in the background only for a newer journey. */
  giveBack(journey: object, stop: () => Promise<void>) {
    const end = async () => {
      await attempt("JourneyBloc._onEndRequested: stopNavigation 失败", stop);
      await this.endBackground(journey);
    };
    this.last = Promise.all([this.last, end()]).then(() => {});
    return this.last;
  }

  /** Who has arrived needs no notice, and in a pocket no positions any more. A newer journey keeps them. */
  async endBackground(journey: object) {
    if (this.newest !== journey) return;
    await attempt("JourneyBloc._onEndRequested: disableBackgroundLocation 失败", () =>
      this.provider.disableBackgroundLocation(),
    );
  }
}

async function attempt(failure: string, act: () => Promise<void>) {
  try {
    await withTimeLimit(act(), patience, "The end of the journey");
  } catch (error) {
    print(() => `${failure} - ${printed(error)}`);
  }
}
