import { makeNetworkException, makeServiceException, type AppException } from "../../core/app-exception.ts";
import { HttpClientError } from "../../core/cloud/http-client.ts";
import { extractResponseCode, isTimeout, mapQuotaErrorCode } from "../../core/cloud/service-answer.ts";
import { translateKey, type TextKey } from "../../core/language/translations.ts";

/** One endpoint of the cloud service, and what its failures are called. */
export type AnsweringService = {
  readonly path: string;
  readonly name: string;
  readonly failureCode: string;
  /** The key of what the user is told when nothing better is known. */
  readonly failureText: TextKey;
};

/** The service fell silent in the middle of an answer. */
export class AnswerGapError extends Error {
  override name = "AnswerGapError";
  constructor() {
    super("服务响应间隔超时，请检查网络连接");
  }
}

/** The service had nothing to say. */
export class EmptyAnswerError extends Error {
  override name = "EmptyAnswerError";
  constructor() {
    super("没有收到回答");
  }
}

/** The failure of a streamed answer, with a message for people. */
export function answerFailure(error: unknown, service: AnsweringService): AppException {
  const text = error instanceof Error ? error.message : String(error);
  const timeout = (code: string, what: string) =>
    makeNetworkException(translateKey("A00162"), code, { detail: `${what}：${text}`, underlying: error });
  if (error instanceof AnswerGapError) return timeout("STREAM_INTERVAL_TIMEOUT", "网络响应超时");
  if (error instanceof HttpClientError) {
    if (error.type === "connectionError" || isTimeout(error)) return timeout("TIMEOUT", "网络请求超时");
    const quotaFailure = mapQuotaErrorCode(extractResponseCode(error));
    if (quotaFailure) return quotaFailure;
  }
  return makeServiceException(translateKey(service.failureText), {
    code: service.failureCode,
    detail: `${service.name}异常：${text}`,
    underlying: error,
  });
}
