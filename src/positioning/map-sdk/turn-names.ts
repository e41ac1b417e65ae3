/** What the map SDK calls each turn. */
export const turnNames = {
  slightLeft: "向左前方",
  slightRight: "向右前方",
  turnLeft: "左转",
  turnRight: "右转",
  sharpLeft: "向左后方",
  sharpRight: "向右后方",
} as const;
