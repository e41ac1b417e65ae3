export const motionFlags = { linearMovement: 1, linearJitter: 2, rotation: 4, fastRotation: 8 } as const;

/** How the phone moves. No flag means that it is still. */
export type MotionState = {
  readonly flags: number;
  /** In m/s². */
  readonly linear: number;
  /** In rad/s. */
  readonly angular: number;
};

export function describeMotion({ flags }: MotionState) {
  const parts = [];
  if (flags & motionFlags.linearJitter) parts.push("线性抖动");
  else if (flags & motionFlags.linearMovement) parts.push("线性移动");
  if (flags & motionFlags.fastRotation) parts.push("快速旋转");
  else if (flags & motionFlags.rotation) parts.push("旋转");
  return parts.join(" + ") || "稳定";
}

export function printMotionState(state: MotionState) {
  const { flags, linear, angular } = state;
  return `MotionState(flags: ${flags}, description: "${describeMotion(state)}", linear: ${linear.toFixed(2)}, angular: ${angular.toFixed(2)})`;
}
