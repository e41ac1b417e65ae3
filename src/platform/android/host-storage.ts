import { PlatformError } from "../channels.ts";
import { StorageFullError, type TellTrouble } from "../stores/storage-troubles.ts";

/** What the host had no room for is the same trouble as in the page's own stores. */
export async function tellIfFull<T>(answer: Promise<T>, tell: TellTrouble) {
  try {
    return await answer;
  } catch (error) {
    if (!(error instanceof PlatformError && error.code === "STORAGE_FULL")) throw error;
    tell("full");
    throw new StorageFullError(error.message);
  }
}
