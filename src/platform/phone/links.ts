export interface Links {
  /** Hands an address to another app; false when none takes it. */
  open(url: string): Promise<boolean>;
  copyText(text: string): Promise<void>;
}
