import { PlatformError } from "../channels.ts";
import { StorageFullError, tellIfOutOfRoom, type TellTrouble } from "../stores/storage-troubles.ts";

/** What the host had no room for is the same trouble as in the page's own stores. */
export function tellIfFull<T>(answer: Promise<T>, tell: TellTrouble) {
  const asOurs = answer.catch((error: unknown) => {
    throw error instanceof PlatformError && error.code === "STORAGE_FULL" ? new StorageFullError(error.message) : error;
  });
  return tellIfOutOfRoom(asOurs, tell);
}
