import type { Assistant } from "../../agents/assistant.ts";
import type { AgentTask } from "../../agents/commands/agent-task.ts";
import { Command } from "../../agents/commands/command.ts";
import type { AgentMessage } from "../../conversations/messages/agent-message.ts";
import { joinResultTexts } from "../../conversations/messages/chat-message.ts";
import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

const lookScene = "default";
const followUpScene = "default_test";

/** What is asked about the latest photo. The answers come to the agent's delegates. */
export class PhotoConversation {
  private task: AgentTask | undefined;
  private command: Command | undefined;

  constructor(
    private readonly assistant: Assistant,
    private readonly agentId: string,
    /** Whose conversation it is, for the log. */
    private readonly owner: string,
  ) {}

  /** More can be asked about the photo. */
  get isOpen() {
    return this.task !== undefined && this.task.status !== "completed";
  }

  /** Whether the agent has taken the photo; without a question it is described. */
  async look(photo: string, question: string, waitingSince?: number, more: object = { scene: lookScene }) {
    this.task = undefined;
    return this.send("/Look", "", { q: question, image: photo, ...more }, waitingSince);
  }

  /** Whether the agent works on it. */
  async askMore(question: string, waitingSince?: number) {
    if (this.isOpen) return this.send("/More", this.task!.id, { q: question, scene: followUpScene }, waitingSince);
    this.log(() => "任务无效，无法追问");
    return false;
  }

  /** Nobody waits for the latest answer any more. */
  interrupt() {
    this.command?.interrupt();
  }

  /** Calls back when the latest answer is called off, by whomever, before its first word. */
  onCutOff(tell: () => void) {
    const { command, task } = this;
    command?.signal.addEventListener("abort", () => {
      const isAnswered = task?.messages.some((message) => message.role === "agent" && joinResultTexts(message) !== "");
      if (!isAnswered) tell();
    });
  }

  /** Every page that listens hears each answer. */
  isAnsweredBy(reply: AgentMessage) {
    return this.task?.messages.includes(reply) ?? false;
  }

  /** Whether it was the task of this photo that has ended. */
  taskEnded(taskId: string) {
    if (this.task?.id !== taskId) return false;
    this.task = undefined;
    return true;
  }

  private async send(
    commandId: string,
    taskId: string,
    parameters: Readonly<Record<string, unknown>>,
    waitingSince: number | undefined,
  ) {
    const name = commandId.slice(1);
    this.log(() => `发送 ${name} 命令`);
    const { agentId } = this;
    const command = (this.command = new Command({ agentId, commandId, taskId, parameters, waitingSince }));
    try {
      const { code, errorMessage, tasks } = await this.assistant.dispatchToAgent(command);
      if (tasks[0]) {
        this.task = tasks[0];
        this.log(() => `保存任务 ${tasks[0]!.id}`);
      }
      if (code === "ok" || code === "inprogress") return true;
      this.log(() => `${name} 命令执行失败: ${printed(errorMessage)}`);
    } catch (error) {
      this.log(() => `${name} 命令执行失败: ${printed(error)}`);
    }
    return false;
  }

  private log(line: () => string) {
    print(() => `${this.owner}: ${line()}`);
  }
}
