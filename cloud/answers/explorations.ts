import type { Scene } from "../words/scene.ts";

const mostSessions = 100;
/** Whoever comes back later wants to hear it all again. */
const memory = 60_000;

type Last = { readonly at: number; readonly scene?: Scene; readonly told?: string };

/** What each session's last picture showed, so that only what is new is told. */
export class Explorations {
  private readonly last = new Map<string, Last>();

  /** Gives the scene before this one. */
  replace(session: string, scene: Scene): Scene | undefined {
    const before = this.recall(session)?.scene;
    this.keep(session, { at: Date.now(), scene });
    return before;
  }

  told(session: string): string {
    return this.recall(session)?.told ?? "";
  }

  /** Passes an answer on and remembers it, unless it says that nothing is new. */
  async *listen(session: string, pieces: AsyncIterable<string>): AsyncIterable<string> {
    let told = "";
    for await (const piece of pieces) {
      told += piece;
      yield piece;
    }
    this.keep(session, { at: Date.now(), told: told.startsWith("没有") ? this.told(session) : told });
  }

  private recall(session: string): Last | undefined {
    const last = this.last.get(session);
    return last && Date.now() - last.at < memory ? last : undefined;
  }

  private keep(session: string, last: Last) {
    this.last.delete(session);
    this.last.set(session, last);
    const [oldest] = this.last.keys();
    if (this.last.size > mostSessions && oldest !== undefined) this.last.delete(oldest);
  }
}
