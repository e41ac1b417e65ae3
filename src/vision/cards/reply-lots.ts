import type { AgentMessage } from "../../conversations/messages/agent-message.ts";

const largestLot = 10;
const shortestGap = 50;

/** Gives a reply its first piece of text at once and the rest in small lots, for each one is drawn and saved. */
export class ReplyLots {
  private pending: string[] = [];
  private lastDelivery = -Infinity;

  constructor(private readonly reply: AgentMessage) {}

  get stream() {
    return this.reply.stream;
  }

  appendStreamText(piece: string) {
    this.pending.push(piece);
    if (this.pending.length >= largestLot || performance.now() - this.lastDelivery >= shortestGap) this.flush();
  }

  flush() {
    if (this.pending.length === 0) return;
    this.reply.appendStreamText(this.pending.splice(0).join(""));
    this.lastDelivery = performance.now();
  }
}
