import { keepNewest } from "../keep-newest.ts";

export type PhoneMessage = { readonly number: string; readonly text: string; readonly code: string };

/** More than a desk has simulated phones. */
const mostPhones = 200;

type Listener = (message: PhoneMessage) => void;

/** The SMS that each simulated phone gets. */
export class PhoneMessages {
  readonly #last = new Map<string, PhoneMessage>();
  readonly #listeners = new Map<string, Set<Listener>>();

  send(phone: string, message: PhoneMessage) {
    keepNewest(this.#last, phone, message, mostPhones);
    for (const listener of this.#listeners.get(phone) ?? []) listener(message);
  }

  /** Gives the last message again, then every new one. Returns the way to stop. */
  listen(phone: string, listener: Listener): () => void {
    const listeners = this.#listeners.get(phone) ?? new Set();
    this.#listeners.set(phone, listeners.add(listener));
    const last = this.#last.get(phone);
    if (last) listener(last);
    return () => {
      listeners.delete(listener);
      if (listeners.size === 0 && this.#listeners.get(phone) === listeners) this.#listeners.delete(phone);
    };
  }
}
