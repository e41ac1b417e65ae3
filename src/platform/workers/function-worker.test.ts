import { expect, onTestFinished, test } from "vitest";
import { FunctionWorker } from "./function-worker.ts";
import type { OddFunctions } from "./test-functions.worker.ts";

function start(idleLimit?: number) {
  let started = 0;
  const open = () => {
    started++;
    return new Worker(new URL("./test-functions.worker.ts", import.meta.url), { type: "module" });
  };
  const worker = new FunctionWorker<OddFunctions>("The odd worker", open, {
    limit: 20_000,
    ...(idleLimit && { idleLimit }),
  });
  onTestFinished(() => worker.end());
  return { worker, starts: () => started };
}

test("functions answer and fail as if they were the page's own, and buffers change hands", async () => {
  const { worker, starts } = start();
  const numbers = new Float32Array([1, 2]);
  expect(await worker.with({ transfer: [numbers.buffer] }).double(numbers)).toEqual(new Float32Array([2, 4]));
  expect(numbers.length).toBe(0);
  await expect(worker.call.refuse()).rejects.toMatchObject({ name: "RangeError", message: "too small" });
  expect(starts()).toBe(1);
});

test("a worker that hangs or breaks down frees all who wait for it, and the next call works", async () => {
  const { worker, starts } = start();
  await worker.call.double(new Float32Array(1));
  const beside = worker.call.hang();
  await Promise.all([
    expect(beside).rejects.toThrow("The odd worker (hang) gave no answer within 50 ms"),
    expect(worker.with({ limit: 50 }).hang()).rejects.toMatchObject({ name: "TimeLimitError" }),
  ]);
  await expect(worker.call.breakDown()).rejects.toThrow("broke down: Uncaught Error: broken");
  expect(await worker.call.double(new Float32Array([4]))).toEqual(new Float32Array([8]));
  expect(starts()).toBe(3);
});

test("who calls off is free at once, and the late answer reaches nobody", async () => {
  const { worker, starts } = start();
  await worker.call.double(new Float32Array(1));
  const wish = new AbortController();
  const late = worker.with({ signal: wish.signal }).answerLate(30);
  wish.abort();
  await expect(late).rejects.toMatchObject({ name: "AbortError" });
  await expect(worker.with({ signal: wish.signal }).answerLate(0)).rejects.toMatchObject({ name: "AbortError" });
  expect(await worker.call.answerLate(60)).toBe("late");
  expect(starts()).toBe(1);
});

test("a worker that nobody needs gives its memory back", async () => {
  const { worker } = start(20);
  const slow = worker.call.answerLate(80);
  await expect.poll(() => worker.isRunning).toBe(true);
  expect(await slow).toBe("late");
  await expect.poll(() => worker.isRunning).toBe(false);
});
