import { AgentBase } from "../../agents/agent-base.ts";
import type { Command } from "../../agents/commands/command.ts";

export class ExploreAgent extends AgentBase {
  protected readonly commands = {};

  constructor() {
    super("ExploreAgent", "Explore Agent", ["/StartExplore"]);
  }

  override canInterrupt(running: Command, { commandId }: Command) {
    return running.commandId === "/StartExplore" && ["/StartExplore", "/FinishExplore"].includes(commandId);
  }
}
