import { expect } from "vitest";
import type { Channels } from "../channels.ts";

/** What a person does, or what happens to the phone. */
export type PhoneAct =
  | readonly ["pressVolumeKey", "up" | "down"]
  | readonly ["setScreenReader", boolean]
  | readonly ["openLink", string]
  | readonly ["openQuickAction", string]
  | readonly ["setInstalled", "weixin", boolean]
  | readonly ["setStorageFull", boolean];

/** One after another. What is heard comes in this order, and nothing else comes between. */
export type Step =
  | { readonly call: string; readonly args?: unknown; readonly answers: unknown }
  | { readonly call: string; readonly args?: unknown; readonly fails: string }
  /** The native side calls the app: the method and its arguments. */
  | { readonly hears: string; readonly with: unknown }
  | { readonly event: unknown }
  | { readonly act: PhoneAct };

/** How a channel behaves, on whichever phone. */
export type Contract = {
  readonly channel: string;
  /** Where its events come, if it has any. */
  readonly events?: string;
  readonly cases: Readonly<Record<string, readonly Step[]>>;
};

/** A phone on which the app's channels are answered. */
export type Phone = { readonly channels: Channels; readonly act: (act: PhoneAct) => void };

export async function keepContract({ channels, act }: Phone, { channel, events }: Contract, steps: readonly Step[]) {
  const heard: unknown[] = [];
  const endings = [channels.handle(channel, (method, args) => void heard.push({ method, args }))];
  if (events) endings.push(channels.listen(events, (event) => heard.push({ event })));
  const next = async (wanted: unknown) => {
    await expect.poll(() => heard.length, { timeout: 60_000, interval: 5 }).toBeGreaterThan(0);
    expect(heard.shift()).toEqual(wanted);
  };
  try {
    for (const step of steps) {
      if ("act" in step) act(step.act);
      else if ("event" in step) await next({ event: step.event });
      else if ("hears" in step) await next({ method: step.hears, args: step.with });
      else {
        const answer = channels.invoke(channel, step.call, step.args);
        if ("fails" in step) await expect(answer).rejects.toMatchObject({ code: step.fails });
        else expect(await answer).toEqual(step.answers);
      }
    }
    expect(heard).toEqual([]);
  } finally {
    for (const end of endings) end();
  }
}
