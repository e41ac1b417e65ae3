type Life = { readonly livesUnder: string };

/**
 * Calls when whoever holds the port's other end has gone: ended, broken down, or no longer interested. No browser tells, but a
 * worker's locks come free with its end, so each end holds one and waits for the other's. Both ends have to call this.
 */
export function watchOtherEnd(port: MessagePort, gone: () => void): () => void {
  const interest = new AbortController();
  const { signal } = interest;
  const name = `port-${crypto.randomUUID()}`;
  const hold = () => {
    port.postMessage({ livesUnder: name } satisfies Life);
    return new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve()));
  };
  const calledOff = () => {};
  navigator.locks.request(name, { signal }, hold).catch(calledOff);
  port.addEventListener("message", ({ data }: MessageEvent<Partial<Life>>) => {
    if (data.livesUnder) navigator.locks.request(data.livesUnder, { signal }, gone).catch(calledOff);
  });
  return () => interest.abort();
}
