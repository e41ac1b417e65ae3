import { priorityRanks, type SpeechUtterance } from "./speech-utterance.ts";

/** How an utterance ended: heard out, stopped by its owner, stopped with all others, or dropped by the queue or the engine. */
export type UtteranceEnd = "finished" | "stopped" | "stoppedWithAll" | "dropped";

export type GlobalQueueItem = {
  readonly utterance: SpeechUtterance;
  readonly instanceId: string;
  readonly onStarted?: () => void;
  /** Called once, whatever happens. */
  readonly onEnded?: (end: UtteranceEnd) => void;
};

const rankOf = ({ utterance }: GlobalQueueItem) => priorityRanks[utterance.priority];

/** What waits to be spoken, in the order in which it will be. */
export class GlobalSpeechQueue {
  private items: GlobalQueueItem[] = [];

  get length() {
    return this.items.length;
  }

  /** Returns those of the same channel that had to go for it. */
  insert(item: GlobalQueueItem): GlobalQueueItem[] {
    const { channel, channelBehavior, priority } = item.utterance;
    const rank = rankOf(item);
    const dropped =
      channel && channelBehavior !== "queue"
        ? this.remove((other) => other.utterance.channel === channel && rankOf(other) <= rank)
        : [];
    const isUrgent = priority === "critical" || priority === "high";
    const place = isUrgent ? this.items.findIndex((other) => rankOf(other) < rank) : -1;
    this.items.splice(place < 0 ? this.items.length : place, 0, item);
    return dropped;
  }

  take() {
    return this.items.shift();
  }

  /** An item that was taken and not heard out comes first again, but for what outranks it. */
  putBack(item: GlobalQueueItem) {
    const rank = Math.max(rankOf(item), priorityRanks.normal);
    const place = this.items.findIndex((other) => rankOf(other) <= rank);
    this.items.splice(place < 0 ? this.items.length : place, 0, item);
  }

  remove(isUnwanted: (item: GlobalQueueItem) => boolean = () => true): GlobalQueueItem[] {
    const removed: GlobalQueueItem[] = [];
    const kept: GlobalQueueItem[] = [];
    for (const item of this.items) (isUnwanted(item) ? removed : kept).push(item);
    this.items = kept;
    return removed;
  }
}
