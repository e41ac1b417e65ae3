export type SharedMediaItem = { path: string; type: "image" | "video" | "text" | "file" | "url" };

/** What other apps hand to this one. */
export interface SharedMedia {
  /** What started the app; empty otherwise. */
  initial(): Promise<SharedMediaItem[]>;
  onShared(listener: (items: SharedMediaItem[]) => void): () => void;
  reset(): Promise<void>;
}
