import { Worker as Thread } from "node:worker_threads";

/** A thread of Node with the face of a browser's worker. It doesn't keep the process alive. */
export function openThread(module: URL): Worker {
  const thread = new Thread(module);
  const worker = {
    postMessage: (message: unknown, transfer: readonly Transferable[] = []) =>
      thread.postMessage(message, transfer as never[]),
    terminate: () => void thread.terminate(),
  } as unknown as Worker;
  thread.on("message", (data: unknown) => worker.onmessage?.({ data } as MessageEvent));
  thread.on("error", (error) => worker.onerror?.({ message: String(error) } as ErrorEvent));
  thread.on("exit", () => worker.onerror?.({ message: "ended" } as ErrorEvent));
  // Its modules load only while somebody waits for it; and whoever begins to listen keeps the process alive again.
  thread.once("message", () => thread.unref());
  return worker;
}
