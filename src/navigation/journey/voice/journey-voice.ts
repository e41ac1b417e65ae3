import { priorityRanks, type TtsPriority } from "../../../speech/output/speech-utterance.ts";
import type { NavigationSpeechCategory, NavigationTtsHelper } from "../../cues/navigation-tts-helper.ts";

/** Something to tell the walker. */
export type Saying = {
  /** A newer one on the same topic takes its place. */
  readonly topic: string;
  readonly category: NavigationSpeechCategory;
  readonly priority: TtsPriority;
  /** What is true by now; empty when it is over. */
  readonly textNow: () => string;
  /** It is still news after a silence, as an arrival is. */
  readonly isLasting?: boolean;
  /** It tells how the way goes on. */
  readonly tellsAhead?: boolean;
  /** Only against the silence: not beside something else that tells how the way goes on. */
  readonly isReminder?: boolean;
  readonly onBegun?: (text: string) => void;
  readonly onEnded?: () => void;
};

type Due = Saying & { readonly since: number };

/** What was given to the speech layer: one turn to speak, whose words are chosen when it comes. */
type Turn = {
  readonly priority: TtsPriority;
  readonly since: number;
  said?: Due;
  /** Until then it is being heard, unless somebody has cut it off. */
  saidUntil: number;
  hasNoWords?: boolean;
};

type Speaker = Pick<NavigationTtsHelper, "speakWhatHolds" | "stopNavigationSpeech" | "releaseNavigationTts">;

type JourneyVoiceOptions = {
  readonly speaker: Speaker;
  /** The present instruction: the next turn or crossing, else the metres ahead. */
  readonly present: () => Saying | undefined;
  /** Returns the way to call it off. */
  readonly later: (milliseconds: number, act: () => void) => () => void;
};

/** Whoever had to wait longer than this for others has old news. */
const patience = 1500;
/** Somebody has silenced the voice, or the engine has failed: what they did it for comes first. */
const pause = 1000;
/** For so long after a word on what lies ahead, nobody needs to be reminded how the way goes on. */
const freshness = 6000;
/** In milliseconds: a slow voice takes no longer, its beginning included. */
const longestSentence = (text: string) => 1500 + text.length * 400;

/**
 * The one voice of a journey. It has one sentence in the speech layer at a time. When that has ended, the most urgent one that
 * is still due follows, in the words of that moment. After a silence that others wanted, it says once what holds now.
 */
export class JourneyVoice {
  private due: Due[] = [];
  private turn: Turn | undefined;
  private callOff = () => {};
  /** The last word on what lies ahead. */
  private ahead = { topic: "", heardAt: -Infinity };
  private isClosed = false;

  constructor(private readonly options: JourneyVoiceOptions) {}

  say(saying: Saying) {
    if (this.isClosed || this.isKnown(saying)) return;
    this.due = this.due.filter(({ topic }) => topic !== saying.topic);
    this.due.push({ ...saying, since: performance.now() });
    this.next();
  }

  /** Repeats what holds now, after whatever is more urgent. */
  sayPresent() {
    this.say(this.present());
  }

  /** Ends what is being said on a topic: its opposite has become true. */
  takeBack(topic: string) {
    this.due = this.due.filter((other) => other.topic !== topic);
    if (this.turn?.said?.topic === topic) this.withdraw();
  }

  /** The topic of the last word on what lies ahead. */
  get lastAhead() {
    return this.ahead.topic;
  }

  /** What was to be said belongs to a part of the way that is over. */
  forget() {
    this.due = this.due.filter(({ isLasting }) => isLasting);
  }

  close() {
    this.isClosed = true;
    this.due = [];
    this.callOff();
    this.turn = undefined;
    this.options.speaker.releaseNavigationTts();
  }

  /** Reminders, and what has just been said in other words. */
  private isKnown({ tellsAhead, isReminder, priority, topic }: Saying) {
    if (!tellsAhead || priority === "critical") return false;
    const { ahead, turn } = this;
    const isFresh = turn?.said?.tellsAhead || performance.now() < ahead.heardAt + freshness;
    return isFresh && (isReminder || topic === ahead.topic);
  }

  private present(): Saying {
    let now: Saying | undefined;
    return {
      topic: "present",
      category: "nav_instruction",
      priority: "normal",
      isReminder: true,
      tellsAhead: true,
      textNow: () => (now = this.options.present())?.textNow() ?? "",
      onBegun: (text) => {
        this.ahead.topic = now?.topic ?? "";
        now?.onBegun?.(text);
      },
    };
  }

  private next(): void {
    const best = this.mostUrgent();
    if (!best || this.isClosed) return;
    const { turn } = this;
    if (turn) {
      if (performance.now() < turn.saidUntil) return;
      if (priorityRanks[best.priority] <= priorityRanks[turn.priority]) return;
      // It was cut off, and is still to be said.
      if (turn.said?.isLasting) this.due.unshift(turn.said);
      this.withdraw();
    }
    this.callOff();
    const text = wordsOf(best);
    if (text === "") {
      this.due = this.due.filter((other) => other !== best);
      return this.next();
    }
    this.handOver(best, text);
  }

  private handOver(best: Due, text: string) {
    const turn: Turn = { priority: best.priority, since: performance.now(), saidUntil: 0 };
    this.turn = turn;
    this.options.speaker.speakWhatHolds(
      text,
      (isSame) => this.begin(turn, isSame),
      best,
      (interrupted) => {
        if (turn === this.turn) this.ended(turn, interrupted);
      },
    );
  }

  /** The words of a turn that has come, perhaps once more after it was cut off. */
  private begin(turn: Turn, isSame = false): string {
    if (turn !== this.turn) return "";
    const now = performance.now();
    // Whoever has touched the screen, which a screen reader then reads, still has to turn.
    if (isSame && turn.said && wordsOf(turn.said) !== "") this.due.unshift(turn.said);
    else if (turn.said || now - turn.since > patience) this.forgetOldNews(turn, now - patience);
    for (let next = this.mostUrgent(); next; next = this.mostUrgent()) {
      const saying = next;
      const text = wordsOf(saying);
      this.due = this.due.filter((other) => other !== saying && !(text && saying.tellsAhead && other.isReminder));
      if (text === "") continue;
      turn.said = saying;
      turn.saidUntil = now + longestSentence(text);
      if (saying.tellsAhead) this.ahead = { topic: saying.topic, heardAt: -Infinity };
      saying.onBegun?.(text);
      return text;
    }
    turn.hasNoWords = true;
    return "";
  }

  private ended(turn: Turn, interrupted: boolean) {
    this.turn = undefined;
    turn.said?.onEnded?.();
    // Reminders come as often as the user wants them.
    if (!interrupted && turn.said?.tellsAhead && turn.said.topic !== "progress") this.ahead.heardAt = performance.now();
    if (!interrupted || turn.hasNoWords) return this.next();
    this.forgetOldNews(turn, performance.now());
    this.callOff = this.options.later(pause, () => this.next());
  }

  private forgetOldNews({ said }: Turn, limit: number) {
    if (said?.isLasting) this.due.unshift(said);
    this.due = this.due.filter(({ isLasting, since }) => isLasting || since > limit);
    this.due.push({ ...this.present(), since: performance.now() });
  }

  private withdraw() {
    this.turn = undefined;
    void this.options.speaker.stopNavigationSpeech();
  }

  /** Of equals, the one that has waited longest. */
  private mostUrgent() {
    return this.due.toSorted((one, other) => priorityRanks[other.priority] - priorityRanks[one.priority])[0];
  }
}

/** One sentence that can't be made must not silence the others. */
function wordsOf({ textNow }: Saying) {
  try {
    return textNow();
  } catch (error) {
    reportError(error);
    return "";
  }
}
