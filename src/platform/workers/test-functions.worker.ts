import { pause } from "../waiting/pause.ts";
import { handOver, serveFunctions } from "./serve-functions.ts";

/** A worker for tests, with everything that a bad one does. */
const functions = {
  double: (numbers: Float32Array<ArrayBuffer>) => {
    const doubled = numbers.map((number) => number * 2);
    return handOver(doubled, doubled.buffer);
  },
  refuse: () => {
    throw new RangeError("too small");
  },
  hang: (): Promise<string> => new Promise(() => {}),
  answerLate: async (milliseconds: number) => {
    await pause(milliseconds);
    return "late";
  },
  breakDown: () => {
    setTimeout(() => {
      throw new Error("broken");
    });
    return new Promise<void>(() => {});
  },
};
export type OddFunctions = typeof functions;

serveFunctions(functions);
