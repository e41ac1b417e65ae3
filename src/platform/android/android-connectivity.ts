import type { ConnectionKind, Connectivity } from "../phone/connectivity.ts";
import { Listeners } from "../listeners.ts";
import type { Host } from "./host.ts";

export class AndroidConnectivity implements Connectivity {
  private readonly changes = new Listeners<ConnectionKind[]>();

  constructor(private readonly host: Host) {
    host.listen("host/connectivity_events", this.changes.tell);
  }

  kinds() {
    return this.host.call<ConnectionKind[]>("host/connectivity", "kinds");
  }

  readonly onChange = this.changes.add;
}
