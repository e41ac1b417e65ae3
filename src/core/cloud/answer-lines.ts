import type { StreamListener } from "./http-client.ts";

const lineFeed = 0x0a;
const carriageReturn = 0x0d;
const prefix = "data: ";

type Delta = { choices: { delta: { content?: unknown } }[] };

/**
 * Takes a streamed answer apart as it arrives. A network cuts where it likes, also inside a character: bytes wait until
 * their line has ended. No part of a character looks like a line end.
 */
export class AnswerLines {
  private unfinished: Uint8Array[] = [];
  private readonly decoder = new TextDecoder("utf-8", { fatal: true });

  constructor(private readonly listener: Pick<StreamListener, "text" | "error">) {}

  take(bytes: Uint8Array) {
    let start = 0;
    for (let at = 0; at < bytes.length; at++) {
      if (bytes[at] !== lineFeed && bytes[at] !== carriageReturn) continue;
      this.unfinished.push(bytes.subarray(start, at));
      this.endLine();
      start = at + 1;
    }
    if (start < bytes.length) this.unfinished.push(bytes.subarray(start));
  }

  endLine() {
    const bytes = Uint8Array.from(this.unfinished.flatMap((part) => [...part]));
    this.unfinished = [];
    if (bytes.length === 0) return;
    let line: string;
    try {
      line = this.decoder.decode(bytes);
    } catch (error) {
      this.listener.error(error);
      return;
    }
    if (line.startsWith(prefix)) this.readEvent(line.slice(prefix.length).trim());
  }

  private readEvent(payload: string) {
    if (payload === "[DONE]") return;
    let content: unknown;
    try {
      content = (JSON.parse(payload) as Delta).choices[0]!.delta.content;
      if (typeof content !== "string" && content !== undefined && content !== null) {
        throw new TypeError("content is no text");
      }
    } catch (error) {
      this.listener.error(new SyntaxError(`解析错误: ${String(error)}`));
      return;
    }
    if (typeof content === "string") this.listener.text(content);
  }
}
