/** What ships with the app, by keys such as "assets/translations/zh.json". */
export interface Assets {
  /** An address for pictures, sounds and workers. */
  url(key: string): string;
  text(key: string): Promise<string>;
  bytes(key: string): Promise<Uint8Array<ArrayBuffer>>;
}
