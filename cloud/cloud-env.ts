import type { HttpBindings } from "@hono/node-server";
import type { Account } from "./account/accounts.ts";
import type { StreamFault } from "./desk/faults.ts";

/** What a handler finds in its context. Without a Node server around it (in a test) there are no bindings. */
export type CloudEnv = {
  Bindings: Partial<HttpBindings> | undefined;
  Variables: {
    phone: string;
    /** Set on calls that need a login. */
    account: Account;
    streamFault: StreamFault | undefined;
    /** Tells the desk where something went wrong, and nothing of what was sent. */
    printFault: (error: unknown) => void;
  };
};
