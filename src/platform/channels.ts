import { Listeners } from "./listeners.ts";
import { withTimeLimit } from "./waiting/time-limit.ts";

/**
 * Calls between the app and its native side, by channel and method name. Only plain JSON values and bytes cross them,
 * so that a native host can answer them in the place of the browser.
 */
export interface Channels {
  /** Ends within `timeLimit` (10 s unless given); `null` waits for a person. */
  invoke(channel: string, method: string, args?: unknown, timeLimit?: number | null): Promise<unknown>;
  /** Answers what the native side calls. The newest handler of a channel gets the calls; the undo brings the former back. */
  handle(channel: string, handler: CallHandler): () => void;
  /** Hears an event channel. The native source runs while somebody listens. */
  listen(channel: string, listener: (event: unknown) => void, onError?: (error: unknown) => void): () => void;
}

export type CallHandler = (method: string, args: unknown) => unknown;
export type NativeMethods = Record<string, (args: never) => unknown>;
/** Starts a native event source; returns the way to stop it. */
export type NativeEvents = (send: (event: unknown) => void, fail: (error: unknown) => void) => () => void;

export class PlatformError extends Error {
  override name = "PlatformError";
  constructor(
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message);
  }
}

/** Nobody answers this method on this device. */
export class MissingPluginError extends PlatformError {
  override name = "MissingPluginError";
  constructor(channel: string, method: string) {
    super("MISSING_PLUGIN", `No implementation found for method ${method} on channel ${channel}`);
  }
}

type EventSource = { start: NativeEvents; stop?: () => void; events: Listeners<unknown>; errors: Listeners<unknown> };

const defaultTimeLimit = 10_000;

export class MethodChannels implements Channels {
  /** For each channel what was provided, the newest last. */
  private methods = new Map<string, NativeMethods[]>();
  private handlers = new Map<string, CallHandler[]>();
  private sources = new Map<string, EventSource>();

  async invoke(channel: string, method: string, args?: unknown, timeLimit: number | null = defaultTimeLimit) {
    const methods = this.methods.get(channel)?.findLast((provided) => Object.hasOwn(provided, method));
    if (!methods) throw new MissingPluginError(channel, method);
    const answer = Promise.resolve(methods[method]!(args as never));
    return timeLimit === null ? answer : withTimeLimit(answer, timeLimit, `${channel} ${method}`);
  }

  handle(channel: string, handler: CallHandler) {
    const stack = this.handlers.get(channel) ?? [];
    this.handlers.set(channel, stack);
    stack.push(handler);
    return () => {
      const at = stack.lastIndexOf(handler);
      if (at >= 0) stack.splice(at, 1);
    };
  }

  listen(channel: string, listener: (event: unknown) => void, onError?: (error: unknown) => void) {
    const source = this.sources.get(channel);
    if (!source) {
      queueMicrotask(() => onError?.(new MissingPluginError(channel, "listen")));
      return () => {};
    }
    const endings = [source.events.add(listener), onError ? source.errors.add(onError) : () => {}];
    const leave = () => {
      for (const end of endings) end();
    };
    try {
      source.stop ??= source.start(source.events.tell, source.errors.tell);
    } catch (error) {
      leave(); // else it would hear everything twice after the next try
      throw error;
    }
    return () => {
      leave();
      if (source.events.size === 0) {
        source.stop?.();
        delete source.stop;
      }
    };
  }

  /** Native side: answers these methods. A later call replaces single methods and keeps the rest; the undo brings them back. */
  provide(channel: string, methods: NativeMethods) {
    const provided = this.methods.get(channel) ?? [];
    this.methods.set(channel, provided);
    provided.push(methods);
    return () => {
      const at = provided.indexOf(methods);
      if (at >= 0) provided.splice(at, 1);
    };
  }

  /** Native side: offers an event channel. */
  provideEvents(channel: string, start: NativeEvents) {
    this.sources.set(channel, { start, events: new Listeners(), errors: new Listeners() });
  }

  /** Native side: calls the app. Answers `undefined` when the app has no handler yet. */
  callApp(channel: string, method: string, args?: unknown): unknown {
    return this.handlers.get(channel)?.at(-1)?.(method, args);
  }
}
