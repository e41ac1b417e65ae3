export class TimeLimitError extends Error {
  override name = "TimeLimitError";
}

/** The answer, or a `TimeLimitError` when it does not come in time. A late answer or failure is dropped. */
export function withTimeLimit<T>(answer: PromiseLike<T>, milliseconds: number, what: string): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const timer = setTimeout(
      () => reject(new TimeLimitError(`${what} gave no answer within ${milliseconds} ms`)),
      milliseconds,
    );
    answer.then(resolve, reject).then(
      () => clearTimeout(timer),
      () => clearTimeout(timer),
    );
  });
}
