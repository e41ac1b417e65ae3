import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { agentTextMessage } from "../../conversations/messages/new-messages.ts";
import { printed } from "../../core/printed-form.ts";
import type { AgentTask } from "./agent-task.ts";

export type CommandResultCode = "ok" | "inprogress" | "error" | "interrupted";

/** An agent's answer to a command. One "in progress" is given at once, and marked when the work has ended. */
export class CommandResult {
  /** Kept in the conversation and read aloud. */
  message: AgentMessage | undefined;
  /** What the command has started and goes on after the answer. */
  readonly tasks: AgentTask[] = [];
  errorMessage: string | undefined;
  readonly createdAt = new Date();
  completedAt: Date | undefined;

  private constructor(public code: CommandResultCode) {}

  static ok() {
    return new CommandResult("ok");
  }

  static inProgress() {
    return new CommandResult("inprogress");
  }

  static interrupted() {
    return new CommandResult("interrupted");
  }

  static error(text: string) {
    const result = new CommandResult("error");
    result.errorMessage = text;
    result.message = agentTextMessage(`错误: ${text}`);
    return result;
  }

  get hasTasks() {
    return this.tasks.length > 0;
  }

  markOk() {
    this.mark("ok");
  }

  markInterrupted() {
    this.mark("interrupted");
  }

  markFailed(text: string) {
    this.errorMessage = text;
    this.mark("error");
  }

  private mark(code: CommandResultCode) {
    this.code = code;
    this.completedAt = new Date();
  }

  toString() {
    return `CommandResult(code: ${this.code}, errorMessage: ${printed(this.errorMessage)})`;
  }
}
