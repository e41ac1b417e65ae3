import { Listeners } from "../listeners.ts";

/** What the system asks over the app, such as a permission or a file. Meanwhile the app may count as left. */
export class SystemQuestions {
  private open = 0;
  private readonly answered = new Listeners<void>();

  get isAsking() {
    return this.open > 0;
  }

  onAnswered = (listener: () => void) => this.answered.add(listener);

  async during<T>(answer: Promise<T>): Promise<T> {
    this.open++;
    try {
      return await answer;
    } finally {
      if (--this.open === 0) this.answered.tell();
    }
  }
}
