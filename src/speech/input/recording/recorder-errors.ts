import { makeDeviceException } from "../../../core/app-exception.ts";

/** An operation came out of order: a fault of the caller, not of the phone. */
export class StateError extends Error {
  override name = "StateError";
}

export const recorderError = (message: string, detail: string, underlying?: unknown) =>
  makeDeviceException(message, { code: "RECORDER_ERROR", detail, ...(underlying !== undefined && { underlying }) });
