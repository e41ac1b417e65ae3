import { makeNetworkException, makeServiceException, type AppException } from "../app-exception.ts";
import { jsonMap } from "../configuration/safe-json-parser.ts";
import { printed } from "../printed-form.ts";
import { translateKey } from "../language/translations.ts";
import type { HttpClientError, HttpResponse } from "./http-client.ts";

/** The frame of every answer of the service that is not streamed. Code 0 is success. */
export type ServiceAnswer<T> = { readonly code: number; readonly message: string; readonly data?: T };

export function readServiceAnswer<T>(body: unknown, convert: (data: unknown) => T): ServiceAnswer<T> {
  const fields = jsonMap(body);
  if (!fields) throw new TypeError("The service's answer is no JSON object");
  const { code, message, data } = fields;
  return {
    code: Number.isInteger(code) ? (code as number) : 0,
    message: typeof message === "string" ? message : "",
    ...(data !== undefined && data !== null && { data: convert(data) }),
  };
}

/** The answer's "code" as a text: it comes as a number or as a text. */
export function serviceCode(body: unknown): string | undefined {
  const code = jsonMap(body)?.["code"];
  return code === undefined || code === null ? undefined : printed(code);
}

export type LoginEnd = "expired" | "accountDeleted";

/** Why a login is over, if that is what the service refuses. */
export function loginEndIn({ status, data }: Pick<HttpResponse, "status" | "data">): LoginEnd | undefined {
  if (status !== 401 && !(status === 400 && serviceCode(data) === "1009007")) return undefined;
  const { account } = jsonMap(jsonMap(data)?.["data"]) ?? {};
  return account === "deleted" ? "accountDeleted" : "expired";
}

/** The whole number "code" of a refusal. */
export function extractResponseCode({ response }: HttpClientError): number | undefined {
  const code = jsonMap(response?.data)?.["code"];
  return Number.isInteger(code) ? (code as number) : undefined;
}

/** The failures that no further try helps against, with their own texts. Any other code gives nothing. */
export function mapQuotaErrorCode(code: number | undefined): AppException | undefined {
  switch (code) {
    case 1008007:
    case 2016014:
      return makeServiceException(translateKey("A00180"), { code: "ACCOUNT_BALANCE_INSUFFICIENT" });
    case 1002005:
    case 2004010:
      return makeServiceException(translateKey("A00249"), { code: "RATE_LIMITED" });
    default:
      return undefined;
  }
}

export function isTimeout({ type }: HttpClientError) {
  return type === "receiveTimeout";
}

export function networkErrorFromHttp(error: HttpClientError, message: string): AppException {
  const code = isTimeout(error)
    ? "TIMEOUT"
    : error.type === "connectionError"
      ? "NETWORK_NOT_CONNECTED"
      : "UNKNOWN_NETWORK_EXCEPTION";
  return makeNetworkException(message, code, { detail: error.message, underlying: error });
}
