import { pause } from "../waiting/pause.ts";
import { serveFunctions } from "../workers/serve-functions.ts";
import { FramePull } from "./frame-pull.ts";
import type { FrameRequest } from "./frame-request.ts";

let frames: FramePull | undefined;

/** An engine for tests and measurements. */
const functions = {
  connect(port: MessagePort) {
    frames = new FramePull(port);
  },
  next: (request: FrameRequest) => frames!.next(request),
  /** Pulls without end, and so many times a second at most. */
  async pull(request: FrameRequest, timesASecond: number) {
    for (;;) {
      await frames!.next(request);
      await pause(1000 / timesASecond);
    }
  },
  close: () => frames!.close(),
};
export type TestEngine = typeof functions;

serveFunctions(functions);
