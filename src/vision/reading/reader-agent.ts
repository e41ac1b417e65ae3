import { AgentBase } from "../../agents/agent-base.ts";

export class ReaderAgent extends AgentBase {
  protected readonly commands = {};

  constructor() {
    super("ReaderAgent", "Reader Agent", ["/Doc", "/Txt", "/Stop"]);
  }
}
