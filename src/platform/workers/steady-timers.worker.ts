import { serveFunctions, tellPage } from "./serve-functions.ts";

const timers = new Map<number, ReturnType<typeof setInterval>>();

const functions = {
  start(id: number, milliseconds: number) {
    timers.set(
      id,
      setInterval(() => tellPage(id), milliseconds),
    );
  },
  stop(id: number) {
    clearInterval(timers.get(id));
    timers.delete(id);
  },
};
export type SteadyTimerFunctions = typeof functions;

serveFunctions(functions);
