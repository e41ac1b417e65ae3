/** What each phone's user is going to "say": nothing here can hear. */
export class SpeechTexts {
  readonly #coming = new Map<string, string[]>();

  set(phone: string, texts: readonly string[]) {
    this.#coming.set(phone, [...texts]);
  }

  /** The last text stays. */
  next(phone: string): string {
    const coming = this.#coming.get(phone) ?? [];
    return (coming.length > 1 ? coming.shift() : coming[0]) ?? "这是什么";
  }
}
