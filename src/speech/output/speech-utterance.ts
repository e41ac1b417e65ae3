import { printed, printedReal } from "../../core/printed-form.ts";

export type TtsPriority = "critical" | "high" | "normal" | "low";
/** What all comparisons of priorities use. */
export const priorityRanks: Readonly<Record<TtsPriority, number>> = { critical: 3, high: 2, normal: 1, low: 0 };

/**
 * What a new utterance does to others of its channel: nothing, drop the waiting ones that do not outrank it, or also cut
 * off the one that is playing.
 */
export type ChannelBehavior = "queue" | "replace" | "interrupt";
export const channelBehaviors: readonly ChannelBehavior[] = ["queue", "replace", "interrupt"];

/** One request to speak. The engine speaks with the user's voice settings: language to voice are only carried along. */
export type SpeechUtterance = {
  readonly text: string;
  readonly language: string;
  readonly pitch: number;
  readonly rate: number;
  readonly volume: number;
  readonly voice?: string;
  readonly utteranceId: string;
  readonly priority: TtsPriority;
  readonly channel?: string;
  readonly channelBehavior: ChannelBehavior;
  /** It belongs to its moment, as the answer to a press does: once cut off, it isn't said again. */
  readonly isFleeting?: boolean;
  /** Comes before everything and cuts it off, but for others like it. */
  readonly isWarning?: boolean;
  /**
   * For what is true for a moment only: asked for the text when its turn has come, and again after it was cut off; `isSame` when
   * nobody wanted that, and the same is to be said at once. Queues and stops nothing itself. An empty text ends the utterance.
   */
  readonly textNow?: (isSame?: boolean) => string;
};

export function speechUtterance(text: string, fields: Partial<Omit<SpeechUtterance, "text">> = {}): SpeechUtterance {
  return {
    text,
    language: "zh-CN",
    pitch: 1,
    rate: 0.5,
    volume: 1,
    utteranceId: crypto.randomUUID(),
    priority: "normal",
    channelBehavior: "queue",
    ...fields,
  };
}

export function printUtterance(utterance: SpeechUtterance) {
  const { text, language, pitch, rate, volume, voice, utteranceId, priority, channel, channelBehavior } = utterance;
  return (
    `SpeechUtterance(text: ${text}, language: ${language}, pitch: ${printedReal(pitch)}, rate: ${printedReal(rate)}, ` +
    `volume: ${printedReal(volume)}, voice: ${printed(voice)}, utteranceId: ${utteranceId}, ` +
    `priority: TtsPriority.${priority}, channel: ${printed(channel)}, channelBehavior: ChannelBehavior.${channelBehavior})`
  );
}
