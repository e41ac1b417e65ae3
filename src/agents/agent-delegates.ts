import { print } from "../core/print.ts";

/** The state holders that want to know how an agent's work goes. */
export class AgentDelegates<Delegate extends object> {
  private readonly all = new Set<Delegate>();

  constructor(private readonly agentId: string) {}

  /** Returns the way to take leave. */
  register(delegate: Delegate) {
    this.all.add(delegate);
    print(() => `${this.agentId}: 注册代理，当前代理数: ${this.all.size}`);
    return () => {
      this.all.delete(delegate);
      print(() => `${this.agentId}: 注销代理，当前代理数: ${this.all.size}`);
    };
  }

  tell(what: (delegate: Delegate) => void) {
    for (const delegate of [...this.all]) {
      try {
        what(delegate);
      } catch (error) {
        reportError(error);
      }
    }
  }
}
