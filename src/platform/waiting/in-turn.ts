/** Does one piece of work after the other, in the order in which they were asked for. One that fails holds up no other. */
export class InTurn {
  private last: Promise<unknown> = Promise.resolve();

  do<T>(work: () => T | Promise<T>): Promise<T> {
    const turn = this.last.then(work);
    this.last = turn.catch(() => {});
    return turn;
  }
}
