export class DetectionException extends Error {
  override name = "DetectionException";

  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }

  override toString() {
    return this.code === undefined
      ? `DetectionException: ${this.message}`
      : `DetectionException[${this.code}]: ${this.message}`;
  }
}
