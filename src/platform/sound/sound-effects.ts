/** Plays one sound effect. `onCompleted` comes once, when it has played to its end; not after a stop. */
export interface SoundEffect {
  /** `asset` such as "sounds/bingo.mp3". Ends when the sound has begun. */
  play(asset: string): Promise<void>;
  setLooping(looping: boolean): Promise<void>;
  stop(): Promise<void>;
  release(): Promise<void>;
  onCompleted(listener: () => void): () => void;
}

export interface SoundEffects {
  create(): SoundEffect;
}
