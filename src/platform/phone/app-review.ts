/** The system's own dialog, in which a person rates the app without leaving it. */
export interface AppReview {
  isAvailable(): Promise<boolean>;
  /** Ends when it has gone; nobody learns what the person chose. */
  request(): Promise<void>;
}
