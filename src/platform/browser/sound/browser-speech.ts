import type { Speaker, SpeakerVoice, SpeechReport, SpeechSettings } from "./speech-engine-channel.ts";
import { pause } from "../../waiting/pause.ts";

export const browserSpeechEngines = [{ name: "browser.speech", label: "浏览器语音引擎", isDefault: true }];

const voicesLimit = 2000;
const startLimit = 4000;
/** A text given right after a `cancel` may be swallowed with the cancelled one. */
const restAfterCancel = 60;
const lookEvery = 250;

/** The browser's own speech with its known troubles handled: each text ends once, whatever the browser forgets to tell. */
export class BrowserSpeech implements Speaker {
  private readonly synthesis = speechSynthesis;
  private cancelledAt = -Infinity;
  private readonly firstVoices = this.waitForVoices();

  /** Some browsers deliver their voices late and some never tell that they have. */
  private async waitForVoices() {
    for (let waited = 0; this.voicesNow().length === 0 && waited < voicesLimit; waited += 100) {
      await pause(100);
    }
  }

  voicesNow(): SpeakerVoice[] {
    return this.synthesis.getVoices().map((voice) => {
      const locale = localeOf(voice);
      return { name: voice.name, locale, language: locale };
    });
  }

  async voices() {
    await this.firstVoices;
    return this.voicesNow();
  }

  say(text: string, settings: SpeechSettings, report: (report: SpeechReport) => void) {
    const speed = settings.rate * 2;
    // Long texts fall silent after about 15 seconds in some voices, without an end.
    const pieces = splitForSpeaking(text, Math.max(10, Math.round(50 * speed)));
    const voices = this.synthesis.getVoices();
    const voice =
      voices.find((one) => one.name === settings.voice && localeOf(one) === settings.locale) ??
      voices.find((one) => localeOf(one) === settings.locale);
    let endPiece = () => {};
    let isOver = false;
    let hasStarted = false;

    const end = (last: SpeechReport) => {
      if (isOver) return;
      isOver = true;
      endPiece();
      report(last);
    };
    const started = () => {
      report({ type: hasStarted ? "progress" : "started" });
      hasStarted = true;
    };

    const sayPiece = (index: number, attempt = 1) => {
      const piece = pieces[index];
      if (piece === undefined) return end({ type: "done" });
      const utterance = new SpeechSynthesisUtterance(piece);
      utterance.lang = settings.locale;
      utterance.voice = voice ?? null;
      utterance.rate = speed;
      utterance.pitch = settings.pitch;
      utterance.volume = settings.volume;
      let startedAt: number | undefined;
      let silentLooks = 0;
      const next = () => {
        endPiece();
        if (!isOver) sayPiece(index + 1);
      };
      utterance.onstart = () => {
        startedAt ??= performance.now();
        started();
      };
      utterance.onboundary = () => report({ type: "progress" });
      utterance.onend = next;
      utterance.onerror = ({ error }) => {
        if (error === "interrupted" || error === "canceled") end({ type: "cancelled" });
        else end({ type: "failed", message: speechError(error) });
      };

      const rest = Math.max(0, this.cancelledAt + restAfterCancel - performance.now());
      const begunAt = performance.now() + rest;
      const begin = () => {
        this.synthesis.resume();
        this.synthesis.speak(utterance);
      };
      const beginning = rest > 0 ? setTimeout(begin, rest) : undefined;
      const looking = setInterval(() => {
        const now = performance.now();
        if (startedAt === undefined) {
          if (now - begunAt < startLimit) return;
          endPiece();
          this.cancel();
          if (attempt === 1) sayPiece(index, 2);
          else end({ type: "failed", message: speechError("no start") });
          return;
        }
        // The end event gets lost now and then: the browser has fallen silent, or ought to have long ago.
        silentLooks = this.synthesis.speaking || this.synthesis.pending ? 0 : silentLooks + 1;
        const isOverdue = now - startedAt > 5000 + (piece.length * 700) / speed;
        if (silentLooks < 2 && !isOverdue) return;
        if (isOverdue) this.cancel();
        next();
      }, lookEvery);
      // This closure also holds the utterance: the browser forgets the events of one that nobody holds.
      endPiece = () => {
        clearTimeout(beginning);
        clearInterval(looking);
        utterance.onstart = utterance.onboundary = utterance.onend = utterance.onerror = null;
      };
      if (beginning === undefined) begin();
    };
    sayPiece(0);

    return () => {
      if (isOver) return;
      isOver = true;
      endPiece();
      this.cancel();
    };
  }

  private cancel() {
    this.cancelledAt = performance.now();
    this.synthesis.cancel();
  }
}

/** Android writes "zh_CN". */
const localeOf = ({ lang }: SpeechSynthesisVoice) => lang.replace("_", "-");

function speechError(code: string) {
  const reason = code === "not-allowed" ? " (the browser speaks only after the first touch)" : "";
  return `speech error: ${code}${reason}`;
}

/** Pieces of at most `longest` characters, cut where a speaker would take breath. */
export function splitForSpeaking(text: string, longest: number) {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > longest) {
    const window = rest.slice(0, longest);
    const after = (marks: string) => Math.max(...marks.split("").map((mark) => window.lastIndexOf(mark))) + 1;
    let cut = after("。！？!?；;\n") || after("，、,：: ") || longest;
    if (/[\uD800-\uDBFF]/.test(rest[cut - 1]!)) cut--;
    pieces.push(rest.slice(0, cut));
    rest = rest.slice(cut);
  }
  return [...pieces, rest];
}
