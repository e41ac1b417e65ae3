/** Moves the app's own position on the map between two fixes. */
export class CustomPositioningController {}
