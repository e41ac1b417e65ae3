import { serviceKey } from "../service-registry.ts";

/** Which limits a call has: `longTime` waits up to 50 s for an answer, `shortTime` 5 s. */
export type HttpClientType = "longTime" | "shortTime";

export type HttpErrorType = "receiveTimeout" | "connectionError" | "badResponse" | "cancelled" | "unknown";

export type HttpResponse = { readonly status: number; readonly data: unknown; readonly headers: Headers };

/** A call that did not succeed. With an error status it carries the service's answer. */
export class HttpClientError extends Error {
  override name = "HttpClientError";
  constructor(
    readonly type: HttpErrorType,
    message: string,
    readonly url: string,
    readonly response?: HttpResponse,
  ) {
    super(message);
  }
}

export type HttpRequestOptions = {
  /** `longTime` unless given. */
  client?: HttpClientType;
  headers?: Readonly<Record<string, string>>;
  query?: Readonly<Record<string, string>>;
  signal?: AbortSignal;
};

/** Hears a streamed answer. Errors come in between; `done` comes once, at the end, also after a failed request. */
export type StreamListener = {
  text(piece: string): void;
  error(error: unknown): void;
  done(): void;
};

/** The way to the cloud service. Paths are relative to its base endpoint; a full address is taken as it is. */
export interface HttpClient {
  get(path: string, options?: HttpRequestOptions): Promise<HttpResponse>;
  /** A `FormData` goes as a form, everything else as JSON. */
  post(path: string, body: object | FormData, options?: HttpRequestOptions): Promise<HttpResponse>;
  /** Sends the request with "stream" set. Returns the way to give it up; nothing is heard after that. */
  postStream(
    path: string,
    body: Readonly<Record<string, unknown>>,
    listener: StreamListener,
    client?: HttpClientType,
  ): () => void;
}

export const httpClientKey = serviceKey<HttpClient>("HttpClient");
