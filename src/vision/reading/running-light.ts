import type { PainterAnimation } from "../camera/painters/painter.ts";

const round = 1200;

/** Goes round an outline while what lies in it is being looked at closely. */
export const runningLight: PainterAnimation = {
  get value() {
    return performance.now() / round;
  },
  onTick: (listener) => {
    const tick = () => {
      listener();
      frame = requestAnimationFrame(tick);
    };
    let frame = requestAnimationFrame(tick);
    return () => cancelAnimationFrame(frame);
  },
};

export const standingLight: PainterAnimation = { value: 0, onTick: () => () => {} };
