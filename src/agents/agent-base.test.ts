import { expect, test } from "vitest";
import type { DispatchContext } from "../conversations/dispatch-context.ts";
import { pause } from "../platform/waiting/pause.ts";
import { AgentBase } from "./agent-base.ts";
import { CommandResult } from "./commands/command-result.ts";
import { Command } from "./commands/command.ts";

const context: DispatchContext = { attributes: {}, variables: {}, conversationId: "default" };

/** Notes what it does. "/Answer" works without a task until it is interrupted. */
class TestAgent extends AgentBase {
  readonly notes: string[] = [];
  protected readonly commands = {
    "/Wait": async (command: Command) => {
      this.notes.push(`begins ${String(command.parameters["name"])}`);
      await pause(5);
      this.notes.push(`ends ${String(command.parameters["name"])}`);
      return CommandResult.ok();
    },
    "/Fail": () => Promise.reject(new Error("no")),
    "/Tasks": (command: Command) => {
      const result = CommandResult.inProgress();
      this.startAgentTask(command, () => Promise.reject(new Error("over before the answer")));
      for (let task = 0; task < 2; task++) result.tasks.push(this.startAgentTask(command, async () => {}));
      return result;
    },
    "/Answer": (command: Command) => {
      const interrupted = new Promise((resolve) => command.signal.addEventListener("abort", resolve));
      void this.keepRunning(command, interrupted);
      return CommandResult.inProgress();
    },
  };

  constructor() {
    super("TestAgent", "Test Agent", []);
  }

  override canInterrupt(running: Command, incoming: Command) {
    return running.commandId === "/Answer" && incoming.commandId === "/Answer";
  }

  send(commandId: string, name = "") {
    const command = new Command({ agentId: this.id, commandId, parameters: { name } });
    return { command, result: this.submitCommand(command, context) };
  }
}

async function startAgent() {
  const agent = new TestAgent();
  expect(await agent.send("/Wait").result).toMatchObject({ errorMessage: "Agent未初始化: TestAgent" });
  await agent.initialiseOnce();
  return agent;
}

test("commands are carried out one after the other, whatever becomes of them", async () => {
  const agent = await startAgent();
  const sent = [agent.send("/Wait", "1"), agent.send("/Fail"), agent.send("/Unknown"), agent.send("/Wait", "2")];
  const results = await Promise.all(sent.map(({ result }) => result));
  expect(results.map(({ errorMessage }) => errorMessage)).toEqual([
    undefined,
    "执行失败: Error: no",
    "不支持的命令: /Unknown",
    undefined,
  ]);
  expect(agent.notes).toEqual(["begins 1", "ends 1", "begins 2", "ends 2"]);
  expect(agent.runningCommands).toEqual([]);
});

test("a command runs until the last of its tasks has ended", async () => {
  const agent = await startAgent();
  const { command, result } = agent.send("/Tasks");
  const { tasks } = await result;
  expect([...agent.tasks.values()]).toEqual(tasks);
  agent.finishTask(tasks[0]!.id, "completed");
  agent.finishTask(tasks[0]!.id, "completed");
  expect(agent.runningCommands).toEqual([command]);
  agent.finishTask(tasks[1]!.id, "completed");
  expect(agent.runningCommands).toEqual([]);
});

test("work without a task can be interrupted, too", async () => {
  const agent = await startAgent();
  const first = agent.send("/Answer");
  const second = agent.send("/Answer");
  await second.result;
  expect([first.command.interrupted, second.command.interrupted]).toEqual([true, false]);
  expect(agent.runningCommands).toEqual([second.command]);
});

test("when all work ends, whoever waits gets an answer, and the next command is carried out", async () => {
  const agent = await startAgent();
  const { tasks } = await agent.send("/Tasks").result;
  const [running, waiting] = [agent.send("/Wait", "1"), agent.send("/Wait", "2")];
  agent.endAllWork();
  const next = agent.send("/Wait", "3");
  expect(tasks.every(({ signal }) => signal.aborted)).toBe(true);
  expect(running.command.interrupted).toBe(true);
  expect(await waiting.result).toMatchObject({ code: "error", errorMessage: "命令已取消" });
  await next.result;
  expect(agent.notes).toEqual(["begins 1", "ends 1", "begins 3", "ends 3"]);
});
