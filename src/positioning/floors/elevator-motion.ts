/** Falling pressure means up. */
export type ElevatorDirection = "up" | "down" | "stationary";
export type ElevatorMotion = { readonly direction: ElevatorDirection };

export const printElevatorDirection = (direction: ElevatorDirection) => `ElevatorDirection.${direction}`;

/** Pressures have few decimals, and their differences, as binary fractions, miss a threshold by a hair. */
export const hair = 1e-9;
