import { measureFrames } from "../camera-frames.ts";
import type { Measurement } from "../measurement.ts";

const frames: Measurement = async ({ openPage, developmentServer }) => {
  const costs = await measureFrames(await openPage(), await developmentServer());
  return costs.map(({ engines, isHeard, millisecondsAFrame }) => [
    `the page's thread a frame, ${engines} engines${isHeard ? ", the page hears of it" : ""}`,
    millisecondsAFrame,
    "ms",
  ]);
};
export default frames;
