import { print } from "../print.ts";
import { printed } from "../printed-form.ts";
import { printShortcutTrigger, type ShortcutEvent, type ShortcutRegistry } from "./shortcut-registry.ts";

/** Brings each shortcut to whoever wants it now. */
export class ShortcutManager {
  constructor(private readonly registry: ShortcutRegistry) {}

  async dispatch(event: ShortcutEvent) {
    const trigger = printShortcutTrigger(event.trigger);
    const handle = this.registry.topHandler(event.trigger);
    if (!handle) {
      print(() => `ShortcutManager: 栈空，丢弃事件 trigger=${trigger}`);
      return;
    }
    try {
      await handle(event);
    } catch (error) {
      print(() => `ShortcutManager: delegate 处理失败, trigger=${trigger}, error=${printed(error)}`);
    }
  }
}
