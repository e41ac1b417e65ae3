import type { ConnectionKind, Connectivity } from "../phone/connectivity.ts";
import { Listeners } from "../listeners.ts";

/** A network that can be taken away, also in the middle of an answer. */
export class SimulatedNetwork implements Connectivity {
  private changes = new Listeners<ConnectionKind[]>();
  private lost = new AbortController();

  constructor(
    private isOnline: boolean,
    /** Names this phone to the local cloud service, which keeps its faults and messages apart from those of others. */
    readonly phoneId: string,
  ) {}

  private get current(): ConnectionKind[] {
    return [this.isOnline ? "wifi" : "none"];
  }

  async kinds() {
    return this.current;
  }

  readonly onChange = this.changes.add;

  setOnline(isOnline: boolean) {
    if (isOnline === this.isOnline) return;
    this.isOnline = isOnline;
    if (isOnline) this.lost = new AbortController();
    else this.lost.abort(new TypeError("The network was lost"));
    this.changes.tell(this.current);
  }

  fetch: typeof fetch = (input, init) => {
    if (!this.isOnline) return Promise.reject(new TypeError("Failed to fetch"));
    const request = new Request(input, init);
    if (new URL(request.url).origin === location.origin) request.headers.set("X-Phone", this.phoneId);
    return fetch(request, { signal: AbortSignal.any([request.signal, this.lost.signal]) });
  };
}
