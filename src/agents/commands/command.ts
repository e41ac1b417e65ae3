import type { ChatMessage } from "../../conversations/messages/chat-message.ts";
import type { Shown } from "../../core/shown.ts";
import { printed } from "../../core/printed-form.ts";

type CommandFields = {
  readonly agentId: string;
  /** A slash and a word, such as "/Chat". */
  readonly commandId: string;
  /** The task that it refers to; empty when it refers to none. */
  readonly taskId?: string;
  readonly parameters?: Readonly<Record<string, unknown>>;
  /** Where it is given, if its answer is read aloud only there. */
  readonly shown?: Shown;
  /** Since when the user waits, if not since it was given: what was said aloud had to be understood first. */
  readonly waitingSince?: number | undefined;
};

/** What somebody wants from an agent. */
export class Command {
  readonly agentId: string;
  readonly commandId: string;
  readonly taskId: string;
  readonly parameters: Readonly<Record<string, unknown>>;
  readonly shown: Shown | undefined;
  /** By `performance.now()`. */
  readonly waitingSince: number;
  /** The user's message that stands for the command in the conversation. */
  referencedMessage: ChatMessage | undefined;
  private readonly interruption = new AbortController();

  constructor({ agentId, commandId, taskId = "", parameters = {}, shown, waitingSince }: CommandFields) {
    this.agentId = agentId;
    this.commandId = commandId;
    this.taskId = taskId;
    this.parameters = parameters;
    this.shown = shown;
    this.waitingSince = waitingSince ?? performance.now();
  }

  /** Whether its user is where the answer is read aloud. */
  get isBeforeUser() {
    return this.shown?.isShown ?? true;
  }

  /** Tells all that works for the command that nobody waits for it any more. */
  get signal() {
    return this.interruption.signal;
  }

  get interrupted() {
    return this.signal.aborted;
  }

  interrupt() {
    this.interruption.abort();
  }

  toString() {
    const { agentId, taskId, commandId, parameters } = this;
    return `Command(agentId: ${agentId}, taskId: ${taskId}, commandId: ${commandId}, parameters: ${printed(parameters)})`;
  }
}

export function agentCommandToJson({ agentId, commandId, taskId, parameters }: Command) {
  return { agentId, commandId, taskId, parameters, referencedMessage: null };
}
