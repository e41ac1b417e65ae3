import { print } from "../core/print.ts";
import { Listeners } from "../platform/listeners.ts";

/** The state holders that want to know how an agent's work goes. */
export class AgentDelegates<Delegate extends object> {
  private readonly all = new Listeners<(delegate: Delegate) => void>();
  readonly tell = this.all.tell;

  constructor(private readonly agentId: string) {}

  /** Returns the way to take leave. */
  register(delegate: Delegate) {
    const leave = this.all.add((what) => what(delegate));
    print(() => `${this.agentId}: 注册代理，当前代理数: ${this.all.size}`);
    return () => {
      leave();
      print(() => `${this.agentId}: 注销代理，当前代理数: ${this.all.size}`);
    };
  }
}
