import { PlatformError, type MethodChannels } from "../channels.ts";
import { FunctionWorker } from "../workers/function-worker.ts";
import type { MessageTextFunctions } from "./message-text.worker.ts";

type Message =
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly error: { readonly code: string; readonly message: string } }
  | { readonly channel: string; readonly event: unknown }
  | { readonly channel: string; readonly call: string; readonly args: unknown };
type Offer = { readonly methods: Record<string, string[]>; readonly events: string[] };
type Call = { readonly resolve: (result: unknown) => void; readonly reject: (error: Error) => void };

const textLimit = 20_000;

/** What the host answers for the platform alone; the app never sees these channels. */
const isOwnChannel = (channel: string) => channel.startsWith("host/");

/** The Android app around the page. Calls and events travel as JSON texts over one port. */
export class Host {
  private readonly waiting = new Map<number, Call>();
  private readonly sources = new Map<string, (event: unknown) => void>();
  private channels: MethodChannels | undefined;
  private lastId = 0;
  /** Bytes become text there: a photo would hold up the page. It keeps the port that it gets, so it stays. */
  private readonly texts = new FunctionWorker<MessageTextFunctions>(
    "The worker of the host's messages",
    () => new Worker(new URL("./message-text.worker.ts", import.meta.url), { type: "module" }),
    { limit: textLimit },
  );

  /** What comes by the large port never passes the page: even as a text, a photo costs it 10 ms. */
  constructor(
    private readonly port: MessagePort,
    private largePort?: MessagePort,
  ) {
    port.onmessage = ({ data }) => this.receive(JSON.parse(data as string) as Message);
  }

  /** Ends when the host answers, which may take as long as a person thinks. */
  call<T = unknown>(channel: string, method: string, args?: unknown) {
    const id = ++this.lastId;
    return this.answer<T>(id, () => this.port.postMessage(JSON.stringify({ id, channel, method, args })));
  }

  /** The same with bytes among the arguments. */
  async callWithBytes<T = unknown>(
    channel: string,
    method: string,
    args: Readonly<Record<string, unknown>>,
    signal?: AbortSignal,
  ) {
    if (this.largePort) {
      const port = this.largePort;
      this.largePort = undefined;
      await this.texts.with({ transfer: [port] }).take(port);
    }
    signal?.throwIfAborted();
    const id = ++this.lastId;
    const answer = this.answer<T>(id, () => {});
    const message = { id, channel, method, args } as { args: Record<string, unknown> };
    try {
      const text = await this.texts.call.send(message);
      signal?.throwIfAborted();
      // A worker that had to be replaced has lost its port: then the page sends the text.
      if (text !== undefined) this.port.postMessage(text);
    } catch (error) {
      this.waiting.delete(id);
      throw error;
    }
    return answer;
  }

  /** The source in the host runs while somebody listens; one listener a channel. */
  listen<T>(channel: string, hear: (event: T) => void, fail: (error: unknown) => void = reportError) {
    this.sources.set(channel, hear as (event: unknown) => void);
    this.call(channel, "listen").catch(fail);
    return () => {
      if (this.sources.get(channel) !== hear) return;
      this.sources.delete(channel);
      this.call(channel, "cancel").catch(() => {});
    };
  }

  /** A line for the phone's log, which only a package for the desk keeps. */
  readonly print = (line: string) => void this.call("host/log", "print", { line }).catch(() => {});

  /** Lets the host answer all of the app's channels that it offers; the browser's answers stay for the others. */
  async provide(channels: MethodChannels) {
    this.channels = channels;
    const { methods, events } = await this.call<Offer>("host", "channels");
    for (const [channel, names] of Object.entries(methods)) {
      if (isOwnChannel(channel)) continue;
      const pass = (name: string) => [name, (args: never) => this.call(channel, name, args)] as const;
      channels.provide(channel, Object.fromEntries(names.map(pass)));
    }
    for (const channel of events) {
      if (!isOwnChannel(channel)) channels.provideEvents(channel, (send, fail) => this.listen(channel, send, fail));
    }
  }

  private answer<T>(id: number, send: () => void) {
    return new Promise<T>((resolve, reject) => {
      this.waiting.set(id, { resolve: resolve as Call["resolve"], reject });
      send();
    });
  }

  private receive(message: Message) {
    if ("event" in message) this.sources.get(message.channel)?.(message.event);
    else if ("call" in message) this.channels?.callApp(message.channel, message.call, message.args);
    else {
      const call = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if ("error" in message) call?.reject(new PlatformError(message.error.code, message.error.message));
      else call?.resolve(message.result);
    }
  }
}
