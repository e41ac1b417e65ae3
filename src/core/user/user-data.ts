import { withTimeLimit } from "../../platform/waiting/time-limit.ts";
import { logOf } from "../print.ts";
import { printed } from "../printed-form.ts";

const log = logOf("UserData");

/** What a room does for its users, and keeps of them. */
export interface UserDataKeeper {
  /** Ends all that is done for the present user. Answers when none of it writes any more. */
  endWork?(): unknown;
  /** Deletes all of one user. Fails, or answers false, when something stayed. */
  cleanUserData?(userId: string): unknown;
}

/** Nobody waits longer for work that doesn't end, in milliseconds. */
const patience = 5000;

/**
 * Everybody who keeps something of the users. Each joins where it is built, a feature where it opens; whatever lies in the user's
 * own folder goes with it in any case.
 */
export class UserData {
  private readonly keepers = new Map<string, UserDataKeeper>();

  join(name: string, keeper: UserDataKeeper) {
    this.keepers.set(name, keeper);
  }

  /** When a user leaves: nothing is done or told in their name any more. Never fails. */
  async endWork() {
    await Promise.all(
      [...this.keepers].map(async ([name, keeper]) => {
        try {
          await withTimeLimit(Promise.resolve(keeper.endWork?.()), patience, `${name} endWork`);
        } catch (error) {
          log(() => `${name}: ${printed(error)}`);
        }
      }),
    );
  }

  /** Everybody does what they can, one after the other. False when something stayed. */
  async clean(userId: string) {
    let isClean = true;
    for (const [name, keeper] of this.keepers) {
      try {
        if ((await keeper.cleanUserData?.(userId)) !== false) continue;
        log(() => `${name}没有删完`);
      } catch (error) {
        log(() => `${name}: ${printed(error)}`);
      }
      isClean = false;
    }
    return isClean;
  }
}
