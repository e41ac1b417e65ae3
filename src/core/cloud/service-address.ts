import { Listeners } from "../../platform/listeners.ts";
import type { PreferenceStore } from "../storage/preference-store.ts";
import { builtWebUrl, setServiceAddress, settings } from "../settings.ts";

const key = "service_address";

/** Which service the app asks, in a build for a developer's desk: its user may name another one, which is kept. */
export class ServiceAddress {
  /** What was learnt of the old service is no longer true. */
  readonly changes = new Listeners<void>();
  private life = new AbortController();

  constructor(private readonly store: PreferenceStore) {}

  /** Before the service is first asked. */
  async load() {
    if (settings.isForDesk) setServiceAddress(await this.store.getText(key).catch(() => undefined));
  }

  /** Fails when it can't be kept. `leave` still reaches the old service. */
  async change(address: string, leave: () => Promise<unknown>) {
    const chosen = address === builtWebUrl ? undefined : address;
    await (chosen ? this.store.set(key, chosen) : this.store.remove(key));
    await leave();
    setServiceAddress(chosen);
    this.life.abort();
    this.life = new AbortController();
    this.changes.tell();
  }

  /** Requests end with the address for which they were made. */
  bind(fetch: typeof globalThis.fetch): typeof globalThis.fetch {
    if (!settings.isForDesk) return fetch;
    return (input, init) => {
      const request = new Request(input, init);
      return fetch(request, { signal: AbortSignal.any([request.signal, this.life.signal]) });
    };
  }
}

/** An address as it is kept, or what is wrong with it, in words for its user. Without encryption only the built-in one will do. */
export function readServiceAddress(text: string): { readonly address: string } | { readonly fault: string } {
  // A Chinese keyboard writes wide colons and full stops, a dictation spaces.
  const typed = text.normalize("NFKC").replace(/\s/g, "");
  if (!typed) return { fault: "请输入服务地址" };
  const whole = /^\w+:\/\//.test(typed) ? typed : `https://${typed}`;
  const url = URL.canParse(whole) && new URL(whole);
  if (!url || url.username || url.password) return { fault: "这不是有效的网址，请检查后再试" };
  const address = `${url.origin}${url.pathname}`.replace(/\/(api\/?)?$/, "");
  if (url.protocol !== "https:" && address !== builtWebUrl) return { fault: "服务地址要以 https 开头" };
  return { address };
}
