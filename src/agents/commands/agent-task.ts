import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { Command } from "./command.ts";
import { generateTaskId, releaseTaskId, shortId } from "./task-id.ts";

export type AgentTaskStatus = "started" | "inprogress" | "completed" | "error";
export type TaskEndReason = "completed" | "error" | "interrupted" | "userCancel";

/** Work that goes on after its command was answered. */
export class AgentTask {
  readonly id = generateTaskId();
  status: AgentTaskStatus = "started";
  readonly metadata: Record<string, unknown>;
  /** What was said in the course of the task. */
  readonly messages: ChatMessage[] = [];
  private readonly ending = new AbortController();

  constructor(readonly command: Command) {
    const { commandId, agentId, parameters } = command;
    this.metadata = { commandId, agentId, parameters, startTime: Date.now() };
  }

  /** Tells the task's work that it is over, whoever ended it. */
  get signal() {
    return this.ending.signal;
  }

  end() {
    this.status = "completed";
    releaseTaskId(this.id);
    this.ending.abort();
  }

  toString() {
    return `AgentTask(id: ${shortId(this.id)}, status: ${this.status}, historyLength: ${this.messages.length})`;
  }
}
