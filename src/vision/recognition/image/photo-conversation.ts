import type { Assistant } from "../../../agents/assistant.ts";
import type { AgentTask } from "../../../agents/commands/agent-task.ts";
import { Command } from "../../../agents/commands/command.ts";
import { print } from "../../../core/print.ts";
import { printed } from "../../../core/printed-form.ts";

const lookScene = "default";
const followUpScene = "default_test";

const log = (line: () => string) => print(() => `ImageRecognitionBloc: ${line()}`);

/** What is asked about the latest photo. The answers come to the agent's delegates. */
export class PhotoConversation {
  private task: AgentTask | undefined;
  private command: Command | undefined;

  constructor(
    private readonly assistant: Assistant,
    private readonly agentId: string,
  ) {}

  /** More can be asked about the photo. */
  get isOpen() {
    return this.task !== undefined && this.task.status !== "completed";
  }

  /** Whether the agent has taken the photo; without a question it is described. */
  async look(photo: string, question: string) {
    this.task = undefined;
    return this.send("/Look", "", { q: question, image: photo, scene: lookScene });
  }

  /** Whether the agent works on it. */
  async askMore(question: string) {
    if (this.isOpen) return this.send("/More", this.task!.id, { q: question, scene: followUpScene });
    log(() => "任务无效，无法追问");
    return false;
  }

  /** Nobody waits for the latest answer any more. */
  interrupt() {
    this.command?.interrupt();
  }

  /** Whether it was the task of this photo that has ended. */
  taskEnded(taskId: string) {
    if (this.task?.id !== taskId) return false;
    this.task = undefined;
    return true;
  }

  private async send(commandId: string, taskId: string, parameters: Readonly<Record<string, string>>) {
    const name = commandId.slice(1);
    log(() => `发送 ${name} 命令`);
    const { agentId } = this;
    const command = (this.command = new Command({ agentId, commandId, taskId, parameters }));
    try {
      const { code, errorMessage, tasks } = await this.assistant.dispatchToAgent(command);
      if (tasks[0]) {
        this.task = tasks[0];
        log(() => `保存任务 ${tasks[0]!.id}`);
      }
      if (code === "ok" || code === "inprogress") return true;
      log(() => `${name} 命令执行失败: ${printed(errorMessage)}`);
    } catch (error) {
      log(() => `${name} 命令执行失败: ${printed(error)}`);
    }
    return false;
  }
}
