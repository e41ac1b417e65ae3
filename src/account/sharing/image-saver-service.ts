/** Puts pictures into the phone's album. */
export class ImageSaverService {}
