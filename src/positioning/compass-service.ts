/** Knows which way the phone points. */
export class CompassService {}
