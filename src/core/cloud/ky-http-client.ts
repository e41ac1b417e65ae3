import ky, { HTTPError, TimeoutError } from "ky";
import { TimeLimitError, withTimeLimit } from "../../platform/waiting/time-limit.ts";
import { defaultNetworkConfig } from "../configuration/fixed-configs.ts";
import { settings } from "../settings.ts";
import { AnswerLines } from "./answer-lines.ts";
import type { CloudCall, CloudStage } from "./cloud-stages.ts";
import {
  HttpClientError,
  type HttpClient,
  type HttpClientType,
  type HttpErrorType,
  type HttpRequestOptions,
  type HttpResponse,
  type StreamListener,
} from "./http-client.ts";
import { serviceCode } from "./service-answer.ts";

type Setup = {
  fetch: typeof fetch;
  stages: readonly CloudStage[];
  isOnline: () => Promise<boolean>;
  /** Milliseconds without a sign of the service. */
  timeLimits?: Readonly<Record<HttpClientType, number>>;
  /** Milliseconds before a recording is sent again. */
  repeatDelay?: number;
};

type Outgoing = HttpRequestOptions & { method: "GET" | "POST"; body?: object | FormData; isStreamed?: boolean };

/** A browser doesn't tell when a request has gone out: what takes long to send gets the time for it on top. */
const longBody = 100_000;

/** Recordings are sent again, since the person would have to speak again. */
const repeatedPath = "v1/asrservice/recognize";
const repeats = { limit: 3, methods: ["post"] };

export class KyHttpClient implements HttpClient {
  private readonly timeLimits: Readonly<Record<HttpClientType, number>>;

  constructor(private readonly setup: Setup) {
    this.timeLimits = setup.timeLimits ?? {
      longTime: defaultNetworkConfig.longTimeout * 1000,
      shortTime: defaultNetworkConfig.shortTimeout * 1000,
    };
  }

  get(path: string, options: HttpRequestOptions = {}) {
    return this.call(path, { ...options, method: "GET" }, readAnswer);
  }

  post(path: string, body: object | FormData, options: HttpRequestOptions = {}) {
    return this.call(path, { ...options, method: "POST", body }, readAnswer);
  }

  postStream(
    path: string,
    body: Readonly<Record<string, unknown>>,
    listener: StreamListener,
    client: HttpClientType = "longTime",
  ) {
    const given = new AbortController();
    const whileWanted = (tell: () => void) => {
      if (!given.signal.aborted) tell();
    };
    const lines = new AnswerLines({
      text: (piece) => whileWanted(() => listener.text(piece)),
      error: (error) => whileWanted(() => listener.error(error)),
    });
    const outgoing: Outgoing = {
      client,
      method: "POST",
      body: { ...body, stream: true },
      isStreamed: true,
      signal: given.signal,
    };
    this.call(path, outgoing, async (response, timeLimit) => {
      if (isJson(response)) return refuse(await readAnswer(response, timeLimit), response.url);
      for await (const bytes of arriving(response, timeLimit)) lines.take(bytes);
      lines.endLine();
    })
      .catch((error: unknown) => whileWanted(() => listener.error(error)))
      .finally(() => whileWanted(() => listener.done()));
    return () => given.abort();
  }

  /** Sends a call through all stages, and reads its answer. */
  private async call<T>(
    path: string,
    { client = "longTime", method, body, headers, query, signal, isStreamed = false }: Outgoing,
    read: (response: Response, timeLimit: number) => Promise<T>,
  ): Promise<T> {
    const { fetch, stages, isOnline, repeatDelay = 1000 } = this.setup;
    const url = /^https?:\/\//.test(path) ? path : settings.apiBaseUrl + path.replace(/^\/+/, "");
    const isForm = body instanceof FormData;
    const content = isForm || !body ? body : JSON.stringify(body);
    const bodySize = sizeOf(content);
    const timeLimit = this.timeLimits[client];
    const sentHeaders = new Headers(headers);
    if (content && !isForm && !sentHeaders.has("Content-Type")) sentHeaders.set("Content-Type", "application/json");

    let call: CloudCall = { request: new Request(url, { method }), bodySize, isStreamed };
    const failed = async (error: unknown) => {
      const failure = await describeFailure(error, url, timeLimit, signal);
      for (const stage of stages) await stage.onFailure?.(failure, call);
      return failure;
    };
    try {
      const response = await ky(url, {
        method,
        fetch,
        headers: sentHeaders,
        timeout: bodySize > longBody ? 2 * timeLimit : timeLimit,
        retry: url.includes(repeatedPath)
          ? { ...repeats, delay: () => repeatDelay, shouldRetry: () => !signal?.aborted }
          : 0,
        ...(content && { body: content }),
        ...(query && { searchParams: query }),
        ...(signal && { signal }),
        hooks: {
          beforeRequest: [
            async (request) => {
              call = { request, bodySize, isStreamed };
              for (const stage of stages) await stage.onRequest?.(call);
            },
          ],
          beforeRetry: [
            async ({ error }) => {
              if (!(await isOnline())) throw error;
              await failed(error);
            },
          ],
        },
      });
      for (const stage of stages) stage.onAnswer?.(response, call);
      return await read(response, timeLimit);
    } catch (error) {
      throw await failed(error);
    }
  }
}

function sizeOf(body: string | FormData | undefined) {
  if (!body) return 0;
  if (typeof body === "string") return body.length;
  return [...body.values()].reduce((size, value) => size + (typeof value === "string" ? value.length : value.size), 0);
}

/** The body as it comes in, as long as it does not fall silent. */
async function* arriving({ body }: Response, timeLimit: number): AsyncGenerator<Uint8Array> {
  if (!body) return;
  const reader = body.getReader();
  try {
    for (;;) {
      const { done, value } = await withTimeLimit(reader.read(), timeLimit, "The cloud service");
      if (done) return;
      yield value;
    }
  } finally {
    reader.cancel().catch(() => {});
  }
}

async function readAnswer(response: Response, timeLimit: number): Promise<HttpResponse> {
  const decoder = new TextDecoder();
  let text = "";
  for await (const bytes of arriving(response, timeLimit)) text += decoder.decode(bytes, { stream: true });
  text += decoder.decode();
  return {
    status: response.status,
    headers: response.headers,
    data: isJson(response) && text ? parseAnswer(text) : text,
  };
}

const isJson = ({ headers }: { readonly headers: Headers }) => /\bjson\b/.test(headers.get("Content-Type") ?? "");

/** In place of a stream the service may say in an ordinary answer why there is none. */
function refuse(answer: HttpResponse, url: string) {
  const code = serviceCode(answer.data) ?? "0";
  if (code !== "0") throw new HttpClientError("badResponse", `The service refused with code ${code}`, url, answer);
}

function parseAnswer(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // The parser's own message quotes the answer, which may hold a token, and goes to the log.
    throw new SyntaxError("The answer is not valid JSON");
  }
}

async function describeFailure(error: unknown, url: string, timeLimit: number, signal: AbortSignal | undefined) {
  const fail = (type: HttpErrorType, response?: HttpResponse) =>
    new HttpClientError(type, error instanceof Error ? error.message : String(error), url, response);
  if (signal?.aborted) return fail("cancelled");
  if (error instanceof HttpClientError) return error;
  if (error instanceof HTTPError) return fail("badResponse", await readRefusal(error.response, timeLimit));
  if (error instanceof TimeoutError || error instanceof TimeLimitError) return fail("receiveTimeout");
  // What `fetch` and a broken body throw. Some engines say that a lost connection was aborted, though nobody here did so.
  const isLost = error instanceof TypeError || (error as Error).name === "AbortError";
  return fail(isLost ? "connectionError" : "unknown");
}

/** A refusal's answer is JSON whatever its headers say, a text otherwise, and nothing when it can't be read. */
async function readRefusal(response: Response, timeLimit: number): Promise<HttpResponse> {
  const { status, headers, body } = response;
  const answer = await readAnswer(new Response(body), timeLimit).catch(() => undefined);
  try {
    return { status, headers, data: JSON.parse(String(answer?.data)) as unknown };
  } catch {
    return { status, headers, data: answer?.data };
  }
}
