/** Those who want to hear of something. One that fails is reported and does not keep the others from hearing. */
export class Listeners<T> {
  private all = new Set<{ hear: (value: T) => void }>();

  get size() {
    return this.all.size;
  }

  /** Returns the way to stop listening. */
  add = (hear: (value: T) => void): (() => void) => {
    const entry = { hear };
    this.all.add(entry);
    return () => void this.all.delete(entry);
  };

  tell = (value: T) => {
    for (const entry of [...this.all]) {
      if (!this.all.has(entry)) continue;
      try {
        entry.hear(value);
      } catch (error) {
        reportError(error);
      }
    }
  };
}
