import type { SecureStore } from "../stores/secure-store.ts";
import type { TellTrouble } from "../stores/storage-troubles.ts";
import { tellIfFull } from "./host-storage.ts";
import type { Host } from "./host.ts";

/** Secrets under a key of the phone's key store. */
export function androidSecureStore(host: Host, tell: TellTrouble): SecureStore {
  return {
    read: async (key) => (await host.call<string | null>("host/secrets", "read", { key })) ?? undefined,
    write: (key, value) => tellIfFull(host.call<void>("host/secrets", "write", { key, value }), tell),
    delete: (key) => host.call<void>("host/secrets", "delete", { key }),
  };
}
