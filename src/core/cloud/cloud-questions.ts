import type { Connectivity } from "../../platform/phone/connectivity.ts";
import { AppException, makeNetworkException, makeServiceException, makeUnknownException } from "../app-exception.ts";
import { requireNetwork } from "../device/network-connection.ts";
import { printed } from "../printed-form.ts";
import { HttpClientError, type HttpClient, type HttpClientType } from "./http-client.ts";
import { extractResponseCode, isTimeout, mapQuotaErrorCode, serviceCode } from "./service-answer.ts";

/** What a failed question is called: to the person who asked, and in the log. */
export type QuestionFailure = {
  readonly code: string;
  /** The service was reached and didn't answer as it should. */
  readonly service: readonly [text: string, detail: string];
  readonly unknown: readonly [text: string, detail: string];
  readonly timeout: readonly [text: string, detail: string];
  /** Without one the text is the app's general one. */
  readonly offline?: string;
};

export type CloudQuestion<Answer> = {
  readonly path: string;
  readonly body: object | FormData;
  readonly client?: HttpClientType;
  readonly signal?: AbortSignal;
  /** Reads the whole answer; whatever it throws counts as an answer that can't be read. */
  readonly read: (data: unknown) => Answer;
  readonly failure: QuestionFailure;
};

/** Asks the cloud service something that has one answer. Every failure is an `AppException` with a text for people. */
export class CloudQuestions {
  constructor(
    private readonly http: HttpClient,
    private readonly connectivity: Connectivity,
  ) {}

  async ask<Answer>({
    path,
    body,
    client = "shortTime",
    signal,
    read,
    failure,
  }: CloudQuestion<Answer>): Promise<Answer> {
    await requireNetwork(this.connectivity, { message: failure.offline, signal });
    try {
      const { data } = await this.http.post(path, body, { client, ...(signal && { signal }) });
      requireSuccess(data, failure);
      return read(data);
    } catch (error) {
      signal?.throwIfAborted();
      throw explained(error, failure);
    }
  }
}

/** A refusal may come with a good status, too. */
function requireSuccess(data: unknown, { code, service: [text, detail] }: QuestionFailure) {
  const answer = serviceCode(data);
  if (answer === undefined || answer === "0") return;
  throw (
    mapQuotaErrorCode(Number(answer)) ??
    makeServiceException(text, { code, detail: `${detail}: ${whatWasSaid(data) ?? answer}` })
  );
}

function explained(error: unknown, { code, service, unknown, timeout }: QuestionFailure) {
  if (error instanceof AppException) return error;
  if (!(error instanceof HttpClientError)) {
    const detail = `${unknown[1]}: ${printed(error)}`;
    return makeUnknownException(unknown[0], { code: "UNKNOWN_APP_EXCEPTION", detail, underlying: error });
  }
  if (isTimeout(error) || error.type === "connectionError") {
    return makeNetworkException(timeout[0], "TIMEOUT", { detail: timeout[1], underlying: error });
  }
  const detail = `${service[1]}: ${whatWasSaid(error.response?.data) ?? printed(error)}`;
  return (
    mapQuotaErrorCode(extractResponseCode(error)) ??
    makeServiceException(service[0], { code, detail, underlying: error })
  );
}

function whatWasSaid(data: unknown) {
  if (typeof data !== "object" || data === null) return undefined;
  const { code, message, details } = data as Readonly<Record<string, unknown>>;
  return `code=${printed(code)}, message=${printed(message)}, details=${printed(details)}`;
}
