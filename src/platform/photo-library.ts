/** The photos that the user has taken with the phone, or been sent. */
export interface PhotoLibrary {
  /**
   * Lets the user choose one. The path of a copy, which is the caller's; nothing when they chose none. A browser asks only just
   * after a touch.
   */
  pick(): Promise<string | undefined>;
}
