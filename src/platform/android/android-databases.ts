import type { DatabaseFile, Databases, Statement, StatementResult } from "../stores/databases.ts";
import type { TellTrouble } from "../stores/storage-troubles.ts";
import { tellIfFull } from "./host-storage.ts";
import type { Host } from "./host.ts";

type Done = { readonly results: StatementResult[]; readonly wasDamaged?: boolean };

/** In the phone's own SQLite: a phone that is nearly full deletes what its pages have stored. */
export class AndroidDatabases implements Databases {
  constructor(
    private readonly host: Host,
    private readonly tell: TellTrouble,
  ) {}

  async transact({ path, schema }: DatabaseFile, statements: readonly Statement[]) {
    const { results, wasDamaged } = await this.call<Done>("transact", { path, schema, statements });
    if (wasDamaged) this.tell("damaged");
    return results;
  }

  close(path: string) {
    return this.call<void>("close", { path });
  }

  exists(path: string) {
    return this.call<boolean>("exists", { path });
  }

  delete(path: string) {
    return this.call<void>("delete", { path });
  }

  private call<T>(method: string, args: object) {
    return tellIfFull(this.host.call<T>("host/databases", method, args), this.tell);
  }
}
