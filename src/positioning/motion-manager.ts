/** Tells how the phone is being moved. */
export class MotionManager {}
