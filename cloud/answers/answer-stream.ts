import { setTimeout as sleep } from "node:timers/promises";
import type { Context } from "hono";
import { stream } from "hono/streaming";
import type { CloudEnv } from "../cloud-env.ts";
import type { StreamFault } from "../desk/faults.ts";

type Step = { readonly wait: number; readonly bytes: Uint8Array };

const encoder = new TextEncoder();

const eventOf = (delta: object) =>
  encoder.encode(`data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason: null }] })}\n\n`);

/** Cuts behind the first byte of the first Chinese character. The halves travel apart only with a pause between. */
function halves(bytes: Uint8Array, wait: number): Step[] {
  const cut = bytes.findIndex((byte) => byte >= 0x80) + 1;
  if (cut === 0) return [{ wait, bytes }];
  return [
    { wait, bytes: bytes.subarray(0, cut) },
    { wait: 20, bytes: bytes.subarray(cut) },
  ];
}

function planSteps(answer: string, fault: StreamFault, pauses: number): Step[] {
  const done = encoder.encode("data: [DONE]\n\n");
  if (fault.empty) return [{ wait: fault.silenceBefore ?? 0, bytes: done }];

  const steps: Step[] = [{ wait: 0, bytes: eventOf({ role: "assistant" }) }];
  const pieces = fault.pieces ?? answer.match(/.{1,3}/gsu) ?? [];
  let silence = fault.silenceBefore ?? 0;
  for (const [index, piece] of pieces.slice(0, fault.dropAfter).entries()) {
    const wait = silence + (fault.pause ?? (30 + Math.random() * 50) * pauses);
    const bytes = eventOf({ content: piece });
    steps.push(...(fault.splitBytes ? halves(bytes, wait) : [{ wait, bytes }]));
    if (index === 0 && fault.breakLine)
      steps.push({ wait: 0, bytes: encoder.encode('data: {"choices":[{"delta":\n\n') });
    silence = fault.silenceAfter?.piece === index + 1 ? fault.silenceAfter.ms : 0;
  }
  if (fault.dropAfter === undefined) steps.push({ wait: silence, bytes: done });
  return steps;
}

/** Sends the answer as it would be written: a few characters at a time. Ends when the client goes away. */
export function streamAnswer(c: Context<CloudEnv>, answer: string, pauses: number): Response {
  const fault = c.get("streamFault") ?? {};
  c.header("Content-Type", "text/event-stream; charset=utf-8");
  c.header("Cache-Control", "no-cache, no-transform");
  return stream(c, async (out) => {
    const left = new AbortController();
    out.onAbort(() => left.abort());
    // A pause fails only when the client has left.
    const pause = (wait: number) => sleep(wait, undefined, { signal: left.signal }).catch(() => undefined);

    for (const { wait, bytes } of planSteps(answer, fault, pauses)) {
      if (wait > 0) await pause(wait);
      if (left.signal.aborted) return;
      await out.write(bytes);
    }
    if (fault.lateClose) await pause(fault.lateClose);
    if (fault.dropAfter !== undefined) {
      await pause(20);
      c.env?.outgoing?.destroy();
    }
  });
}
