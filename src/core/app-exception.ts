import { translateKey } from "./language/translations.ts";

export type AppExceptionType =
  | "networkException"
  | "serviceException"
  | "deviceException"
  | "permissionException"
  | "storageException"
  | "systemInitException"
  | "unknownException";

type Cause = { detail?: string; underlying?: unknown };

/** The one kind of failure that services hand to their callers: coded, with a message for people. */
export class AppException extends Error {
  override name = "AppException";
  readonly detail?: string;
  readonly underlying?: unknown;

  constructor(
    readonly type: AppExceptionType,
    readonly code: string,
    message: string,
    { detail, underlying }: Cause = {},
  ) {
    super(message);
    if (detail !== undefined) this.detail = detail;
    if (underlying !== undefined) this.underlying = underlying;
  }

  override toString() {
    const detail = this.detail === undefined ? "" : ` | Detail: ${this.detail}`;
    const original = this.underlying === undefined ? "" : ` | Original: ${typeName(this.underlying)}`;
    return `AppException[${this.type}](${this.code}): ${this.message}${detail}${original}`;
  }
}

function typeName(value: unknown) {
  return value instanceof Object ? value.constructor.name : typeof value;
}

export function makeNetworkException(message: string, code: string, cause: Cause = {}) {
  return new AppException("networkException", code, message, cause);
}

const makerOf =
  (type: AppExceptionType, usualCode: string) =>
  (message: string, { code = usualCode, ...cause }: Cause & { code?: string } = {}) =>
    new AppException(type, code, message, cause);

export const makeServiceException = makerOf("serviceException", "UNKNOWN_SERVICE_EXCEPTION");
export const makeDeviceException = makerOf("deviceException", "DEVICE_EXCEPTION");
export const makeUnknownException = makerOf("unknownException", "UNKNOWN_EXCEPTION");

export function makeInitException(underlying: unknown, code: string, label: string) {
  return new AppException("systemInitException", code, `应用初始化失败：${label}`, {
    detail: String(underlying),
    underlying,
  });
}

/** For failures of any kind: one without a message for people gets the general one. */
export function toAppException(error: unknown) {
  if (error instanceof AppException) return error;
  const detail = String(error);
  return makeUnknownException(translateKey("A00130"), { code: "UNKNOWN_APP_EXCEPTION", detail, underlying: error });
}

/** What to show or speak for a failure. */
export function userMessageForException(exception: AppException) {
  if (exception.type === "networkException") {
    if (exception.code === "NETWORK_NOT_CONNECTED") return translateKey("A00161");
    if (exception.code === "TIMEOUT") return translateKey("A00162");
  }
  return exception.message || translateKey("A00130");
}
