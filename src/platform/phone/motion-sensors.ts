/** `time` in milliseconds since the epoch; acceleration in m/s², rotation in rad/s. */
export type MotionSample = { x: number; y: number; z: number; time: number };
export type PressureSample = { hectopascal: number; time: number };

/** Each returns the way to stop. The device has one source a sensor, however many listen. */
export interface MotionSensors {
  accelerometer(period: number, listener: (sample: MotionSample) => void): () => void;
  /** Without gravity. */
  linearAcceleration(period: number, listener: (sample: MotionSample) => void): () => void;
  gyroscope(period: number, listener: (sample: MotionSample) => void): () => void;
  barometer(period: number, listener: (sample: PressureSample) => void, onError?: (error: unknown) => void): () => void;
}
