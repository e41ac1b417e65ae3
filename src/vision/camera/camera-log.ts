import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

/** One line of the camera's diagnostics. */
export function log(line: string | (() => string)) {
  print(() => `CameraService: ${typeof line === "string" ? line : line()}`);
}

export function logFailure(what: string, error: unknown) {
  log(() => `${what}: ${printed(error)}`);
}
