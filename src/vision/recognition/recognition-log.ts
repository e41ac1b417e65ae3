import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";

/** One line of the recognition tab's diagnostics. */
export function log(line: string | (() => string)) {
  print(() => `RecognitionBloc: ${typeof line === "string" ? line : line()}`);
}

export function logFailure(what: string, error: unknown) {
  log(() => `${what}: ${printed(error)}`);
}
