import type { MethodChannels } from "../channels.ts";
import { Listeners } from "../listeners.ts";

/** What the person does on the login SDK's page, or what keeps it from coming. */
export type LoginSdkBehaviour =
  "success" | "cancel" | "otherMethod" | "noNetwork" | "unavailable" | "privacyNotChecked" | "silent";

type Answer = { code: string; message: string; token?: string };

const answers: Record<Exclude<LoginSdkBehaviour, "success" | "privacyNotChecked" | "silent">, Answer> = {
  cancel: { code: "700000", message: "用户取消登录" },
  otherMethod: { code: "700001", message: "用户切换其他登录方式" },
  noNetwork: { code: "600008", message: "移动数据网络未开启" },
  unavailable: { code: "600004", message: "运营商维护升级，该功能不可用" },
};

/** The login with the phone's own number. Its page is not drawn: a person who needs half a second is played. */
export class SimulatedLoginSdk {
  behaviour: LoginSdkBehaviour;
  private readonly events = new Listeners<unknown>();
  private leavePage?: (answer: Answer) => void;

  constructor(channels: MethodChannels, behaviour: LoginSdkBehaviour) {
    this.behaviour = behaviour;
    channels.provide("atauth_plugin", {
      init: ({ secretInfo }: { secretInfo: string }) => secretInfo !== "",
      login: () => this.login(),
      quitLoginPage: () => this.quit(),
    });
    channels.provideEvents("atauth_events", (send) => this.events.add(send));
  }

  private login() {
    this.quit();
    return new Promise<Answer>((resolve) => {
      this.leavePage = resolve;
      setTimeout(() => this.leavePage === resolve && this.act(resolve), 500);
    });
  }

  private quit() {
    this.leavePage?.(answers.cancel);
    delete this.leavePage;
  }

  private act(answer: (answer: Answer) => void) {
    const { behaviour } = this;
    if (behaviour === "silent") return;
    const operate = (code: string, message: string) =>
      this.events.tell({ event: "pageOperation", data: { code, message } });
    if (behaviour === "noNetwork" || behaviour === "unavailable") return answer(answers[behaviour]);
    this.events.tell({ event: "authPageShown" });
    if (behaviour === "privacyNotChecked") {
      // The page stays until the app closes it. Next time the person knows better.
      this.behaviour = "success";
      this.events.tell({ event: "privacyNotChecked" });
    } else if (behaviour === "success") {
      operate("700003", "勾选了协议");
      answer({ code: "600000", message: "获取token成功", token: `local-${crypto.randomUUID()}` });
    } else {
      answer(answers[behaviour]);
    }
  }
}
