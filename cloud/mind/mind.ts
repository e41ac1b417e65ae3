import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import { Refusal, codes } from "../envelope.ts";
import { recordingForModels } from "./recording-for-models.ts";
import type { ModelMessage } from "./prompts.ts";

export type MindSettings = {
  /** Up to "/v1". */
  readonly url: string;
  readonly key?: string | undefined;
  /** Answers questions, about pictures too. */
  readonly model?: string | undefined;
  /** Writes down what is said. */
  readonly speechModel?: string | undefined;
  /** So many milliseconds the server may be silent. The app itself waits 50 seconds for the first word. */
  readonly patience?: number;
  readonly print?: (line: string) => void;
};

/** The settings of `MODEL_URL`, `MODEL`, `MODEL_KEY` and `SPEECH_MODEL`. */
export function mindSettings(environment: NodeJS.ProcessEnv): MindSettings | undefined {
  const { MODEL_URL: url, MODEL: model, MODEL_KEY: key, SPEECH_MODEL: speechModel } = environment;
  if (!url && !model && !speechModel) return undefined;
  if (!url || !URL.canParse(url)) throw new Error("MODEL_URL must be the address of a server, up to /v1.");
  if (!model && !speechModel) throw new Error("Set MODEL, too: the name of a model on the server of MODEL_URL.");
  return { url, model, key, speechModel };
}

const event = z.object({
  choices: z
    .array(
      z.object({
        delta: z.object({ content: z.string().nullish() }).optional(),
        finish_reason: z.string().nullish(),
      }),
    )
    .optional(),
  error: z.unknown().optional(),
});

const errorBody = z.object({ error: z.object({ code: z.unknown(), type: z.unknown() }).partial() });

const unusable = new Refusal(502, codes.serviceFault, "语言模型没有正常回答");
const silent = new Refusal(504, codes.serviceFault, "语言模型没有回答");

/** The error that the app knows. A wrong key is a fault of the desk, never of the user's login. */
async function refusalOf(response: Response): Promise<Refusal> {
  const body = errorBody.safeParse(await response.json().catch(() => undefined)).data;
  const isUsedUp = response.status === 402 || [body?.error.code, body?.error.type].includes("insufficient_quota");
  if (isUsedUp) return new Refusal(402, codes.balanceUsedUp, "语言模型的余额不足");
  if (response.status === 429) return new Refusal(429, codes.rateLimited, "语言模型太忙，请稍后再试");
  return unusable;
}

async function* linesOf(body: ReadableStream<Uint8Array>): AsyncIterable<string> {
  let rest = "";
  for await (const text of body.pipeThrough(new TextDecoderStream() as ReadableWritablePair<string, Uint8Array>)) {
    const lines = (rest + text).split("\n");
    rest = lines.pop() ?? "";
    yield* lines;
  }
  yield rest;
}

/** A server that speaks the OpenAI protocol, on this desk or elsewhere. */
export class Mind {
  readonly answers: boolean;
  readonly hears: boolean;
  private readonly patience: number;

  constructor(private readonly settings: MindSettings) {
    this.answers = settings.model !== undefined;
    this.hears = settings.speechModel !== undefined;
    this.patience = settings.patience ?? 45_000;
  }

  /** Ends when the server has agreed to answer; the pieces come as it writes them. */
  async answer(messages: readonly ModelMessage[], signal: AbortSignal): Promise<AsyncIterable<string>> {
    const body = JSON.stringify({ model: this.settings.model, messages, stream: true });
    const connection = new AbortController();
    const response = await this.send("chat/completions", body, connection, signal);
    if (!response.body) throw unusable;
    return this.pieces(response.body, connection);
  }

  async transcribe(recording: Uint8Array, signal: AbortSignal): Promise<string> {
    const form = new FormData();
    form.set("file", await recordingForModels(recording));
    form.set("model", this.settings.speechModel!);
    form.set("language", "zh");
    form.set("response_format", "json");
    const response = await this.send("audio/transcriptions", form, new AbortController(), signal);
    const answer = z.object({ text: z.string() }).safeParse(await response.json().catch(() => undefined));
    if (!answer.success) throw unusable;
    return answer.data.text.trim();
  }

  private async send(path: string, body: string | FormData, connection: AbortController, signal: AbortSignal) {
    const { url, key, print } = this.settings;
    signal.throwIfAborted();
    signal.addEventListener("abort", () => connection.abort());
    const address = `${url.replace(/\/(?:chat\/completions)?$/, "")}/${path}`;
    const headers = {
      ...(key && { Authorization: `Bearer ${key}` }),
      ...(typeof body === "string" && { "Content-Type": "application/json" }),
    };
    const answer = fetch(address, { method: "POST", headers, body, signal: connection.signal });
    const response = await this.inTime(answer, connection).catch((error: unknown) => {
      if (error === silent) throw error;
      if (!signal.aborted) print?.("The model's server can't be reached.");
      throw unusable;
    });
    if (response.ok) return response;
    print?.(`The model's server answers ${response.status}.`);
    throw await refusalOf(response);
  }

  /** A server that has fallen silent is left. */
  private async inTime<T>(answer: Promise<T>, connection: AbortController): Promise<T> {
    const over = new AbortController();
    const late = sleep(this.patience, undefined, { signal: over.signal }).then(() => {
      connection.abort();
      throw silent;
    });
    try {
      return await Promise.race([answer, late]);
    } finally {
      late.catch(() => undefined);
      over.abort();
    }
  }

  private async *pieces(body: ReadableStream<Uint8Array>, connection: AbortController): AsyncIterable<string> {
    const lines = linesOf(body)[Symbol.asyncIterator]();
    let isComplete = false;
    try {
      for (;;) {
        const { value: line, done } = await this.inTime(lines.next(), connection);
        if (done) break;
        if (!line.startsWith("data:")) continue;
        const data = line.slice(5).trim();
        if (data === "[DONE]") return;
        const { choices, error } = event.parse(JSON.parse(data));
        if (error) throw unusable;
        const [choice] = choices ?? [];
        if (choice?.delta?.content) yield choice.delta.content;
        if (choice?.finish_reason) isComplete = true;
      }
      if (!isComplete) throw unusable;
    } finally {
      connection.abort();
    }
  }
}
