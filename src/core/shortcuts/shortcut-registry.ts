import { Listeners } from "../../platform/listeners.ts";
import { print } from "../print.ts";

export type ShortcutTrigger = "volumeUp" | "volumeDown" | "shake";
export type ShortcutEvent = { readonly trigger: ShortcutTrigger };
export type ShortcutHandler = (event: ShortcutEvent) => void | Promise<void>;
export type ShortcutHandle = { readonly released: boolean; release(): void };

export const printShortcutTrigger = (trigger: ShortcutTrigger) => `ShortcutTrigger.${trigger}`;

/** Who wants a shortcut. The newest handler of a trigger gets its events until it is released. */
export class ShortcutRegistry {
  private stacks = new Map<ShortcutTrigger, { handler: ShortcutHandler }[]>();
  private changes = new Listeners<ShortcutTrigger>();

  pushShortcutHandler(handler: ShortcutHandler, trigger: ShortcutTrigger): ShortcutHandle {
    const entry = { handler };
    const stack = this.stacks.get(trigger) ?? [];
    stack.push(entry);
    this.changed("push", trigger, stack);
    let released = false;
    return {
      get released() {
        return released;
      },
      release: () => {
        if (released) return;
        released = true;
        this.changed(
          "release",
          trigger,
          (this.stacks.get(trigger) ?? []).filter((other) => other !== entry),
        );
      },
    };
  }

  hasNoHandler(trigger: ShortcutTrigger) {
    return !this.stacks.has(trigger);
  }

  topHandler(trigger: ShortcutTrigger): ShortcutHandler | undefined {
    return this.stacks.get(trigger)?.at(-1)?.handler;
  }

  addChangeListener(listener: (trigger: ShortcutTrigger) => void) {
    return this.changes.add(listener);
  }

  private changed(what: "push" | "release", trigger: ShortcutTrigger, stack: { handler: ShortcutHandler }[]) {
    if (stack.length > 0) this.stacks.set(trigger, stack);
    else this.stacks.delete(trigger);
    print(() => `ShortcutRegistry: ${what} trigger=${printShortcutTrigger(trigger)}, stackSize=${stack.length}`);
    this.changes.tell(trigger);
  }
}
