export type SharedMediaItem = { path: string; type: "image" | "video" | "text" | "file" | "url" };

/**
 * What other apps hand to this one. Files lie in the folder "shared" of the temporary directory and belong to the app, which
 * deletes them; one that could not be fetched is missing there.
 */
export interface SharedMedia {
  /** What started the app; empty otherwise. */
  initial(): Promise<SharedMediaItem[]>;
  /** Hears that something is coming, which may take long where it lies in the other app's cloud. */
  onComing?(listener: () => void): () => void;
  onShared(listener: (items: SharedMediaItem[]) => void): () => void;
  /** What started the app has been dealt with. */
  reset(): Promise<void>;
}
