type PrintHook = (line: string) => void;

let hook: PrintHook | undefined;

/** Every diagnostic line of the app goes through here. A line that holds values is given as a function, so that nothing is built while nobody listens. */
export function print(line: string | (() => string)) {
  if (!hook) return;
  hook(typeof line === "string" ? line : line());
}

/** `undefined` prints nothing. Returns the hook that was there. */
export function setPrintHook(next: PrintHook | undefined) {
  const previous = hook;
  hook = next;
  return previous;
}
