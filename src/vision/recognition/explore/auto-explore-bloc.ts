import { Command } from "../../../agents/commands/command.ts";
import type { CommandResult } from "../../../agents/commands/command-result.ts";
import { makeServiceException, type AppException } from "../../../core/app-exception.ts";
import { translateKey, type TextKey } from "../../../core/language/translations.ts";
import { printed } from "../../../core/printed-form.ts";
import type { ExploreAgent, ExploreAgentDelegate } from "../../explore/explore-agent.ts";
import type { ExploreCompletionReason } from "../../explore/exploration.ts";
import { AskingBloc, type AskingServices, type AskingSurroundings } from "../../asking/asking-bloc.ts";

export type AutoExploreServices = AskingServices & { readonly explorer: ExploreAgent };

/** A user's stop needs no reason. */
const reasonTexts: Partial<Record<ExploreCompletionReason, TextKey>> = { timeout: "A00207", backgrounded: "A00206" };

/** Ask once, and hear what comes into view until a tap ends it. */
export class AutoExploreBloc extends AskingBloc implements ExploreAgentDelegate {
  /** The latest exploration of this page, for as long as its end is to be told. */
  private exploration: { readonly command: Command; readonly begun: Promise<CommandResult> } | undefined;

  constructor(
    private readonly services: AutoExploreServices,
    surroundings: AskingSurroundings,
  ) {
    super(services, surroundings, { bloc: "AutoExploreBloc", page: "auto_explore_screen" });
  }

  protected override get isInterruptible() {
    const { type, isPageVisible } = this.state;
    return isPageVisible && (type === "Idle" || type === "Exploring");
  }

  /** The end of an exploration is told also when its page has been left. */
  override open() {
    this.keep(this.services.explorer.registerExploreDelegate(this));
    // What is in view during a call would be told after it, as if it were still there.
    this.keep(
      this.surroundings.platform.audioSession.onInterruption(({ begin, type }) => {
        if (begin && type !== "duck" && this.state.type === "Exploring") void this.stop();
      }),
    );
    super.open();
  }

  protected tapped() {
    const { type, prompt } = this.state;
    if (!this.isInterruptible) return this.refuse("点击");
    if (type === "Exploring") return this.stop();
    if (prompt) return this.asked(prompt);
    this.log("没有提示词，提示用户先说话");
    this.say(translateKey("A00163"));
  }

  /** A question is answered at once, and again and again. */
  protected async asked(prompt: string) {
    this.log(`开始探索，提示词: ${prompt}`);
    this.beginWork();
    this.change({ type: "Exploring" }, { prompt });
    this.say(translateKey("A00173"));
    void this.services.vibration.lightImpactFeedback();
    const { assistant, explorer } = this.services;
    const command = new Command({ agentId: explorer.id, commandId: "/StartExplore", parameters: { prompt } });
    const exploration = { command, begun: assistant.dispatchToAgent(command) };
    this.exploration = exploration;
    try {
      const { code, errorMessage } = await exploration.begun;
      if (code === "error") throw new Error(errorMessage);
    } catch (error) {
      if (this.exploration !== exploration) return;
      const detail = `开始探索失败: ${printed(error)}`;
      await this.fail(makeServiceException(translateKey("A00127"), { detail, underlying: error }));
    }
  }

  /** Silent at once; that it has ended is said when the agent has told so. */
  private async stop() {
    const { exploration } = this;
    this.log("停止探索");
    void this.userAgent.stopAll();
    this.change({ type: "Stopping" });
    await this.finish(exploration);
    // It had not even begun.
    if (exploration && this.exploration === exploration) this.ended("userStopped");
  }

  private async finish(exploration: AutoExploreBloc["exploration"]) {
    try {
      const [task] = (await exploration?.begun)?.tasks ?? [];
      if (!task) return this.log("没有正在运行的探索任务");
      const { assistant, explorer } = this.services;
      const command = new Command({ agentId: explorer.id, commandId: "/FinishExplore", taskId: task.id });
      const { code, errorMessage } = await assistant.dispatchToAgent(command);
      this.log(`停止探索命令已完成, result: ${code}, error: ${printed(errorMessage)}`);
    } catch (error) {
      this.log(`停止探索异常: ${printed(error)}`);
    }
  }

  /** Without a word: something else comes in its place. */
  protected callOff() {
    const { exploration } = this;
    this.exploration = undefined;
    if (exploration) void this.finish(exploration);
  }

  protected override cancelWait() {
    return this.state.type === "Exploring" ? this.stop() : super.cancelWait();
  }

  protected override hide() {
    const { type } = this.state;
    if (type !== "Exploring" && type !== "Stopping") return super.hide();
    this.log("页面不可见，自动停止探索（保留代理等待回调）");
    this.change({ type }, { isPageVisible: false });
    if (type === "Exploring") return this.stop();
  }

  onAgentEvent({ error }: { readonly error: AppException }, command: Command) {
    if (command !== this.exploration?.command) return;
    this.exploration = undefined;
    void this.fail(error);
  }

  onExplorationFinished(reason: ExploreCompletionReason, command: Command) {
    this.log(`探索完成，当前状态: ${this.state.type}, 原因: ${reason}`);
    if (command === this.exploration?.command) this.ended(reason);
    else this.log("长按中断探索完成，不切换状态");
  }

  private ended(reason: ExploreCompletionReason) {
    this.exploration = undefined;
    this.change({ type: "Idle" });
    const why = reasonTexts[reason];
    // Whoever hears of the same end silences the app first.
    queueMicrotask(() => {
      this.say((why ? translateKey(why) : "") + translateKey("A00174"));
      this.countUse();
    });
  }
}
