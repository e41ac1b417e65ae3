import { AgentBase } from "./agent-base.ts";
import type { Command } from "./commands/command.ts";

/** What each command interrupts. A question about a photo leaves the photo's own description at work. */
const interruptedBy: Readonly<Record<string, readonly string[]>> = {
  "/Look": ["/Look", "/More", "/Exit"],
  "/More": ["/More"],
  "/Exit": ["/Look"],
};

export class LookoutAgent extends AgentBase {
  protected readonly commands = {};

  constructor() {
    super("LookoutAgent", "Lookout Agent", ["/Look"]);
  }

  override canInterrupt(running: Command, incoming: Command) {
    return interruptedBy[incoming.commandId]?.includes(running.commandId) ?? false;
  }
}
