/** A picture under the name that it has on the phone, which may be empty. */
export type LibraryPhoto = { readonly name: string; readonly image: Blob };

/** The photos that the user has taken with the phone, or been sent. */
export interface PhotoLibrary {
  /** A browser lets the user choose only just after a touch. */
  readonly isReadyToPick: boolean;
  /** Lets the user choose one; nothing when they chose none. */
  pick(): Promise<LibraryPhoto | undefined>;
  /** The newest one, if there is any. Missing where the app can't look by itself, as in a browser. */
  newest?(): Promise<LibraryPhoto | undefined>;
}
