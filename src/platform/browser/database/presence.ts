/** A page with the same databases wants them. */
const question = "whose?";
const answer = "mine";

/** In a page that has the databases: tells others so, for as long as it is there. Returns the way to end that. */
export function tellWhoAsks(databases: string) {
  const others = new BroadcastChannel(databases);
  others.onmessage = ({ data }) => data === question && others.postMessage(answer);
  const end = () => {
    removeEventListener("pagehide", end);
    others.close();
  };
  addEventListener("pagehide", end);
  return end;
}

/**
 * The signal is aborted once a page says that it has the databases, and after so many milliseconds. One that has just been left
 * says nothing any more.
 */
export function askWhoHas(databases: string, patience: number): [refused: AbortSignal, endAsking: () => void] {
  const refusal = new AbortController();
  const others = new BroadcastChannel(databases);
  others.onmessage = ({ data }) => data === answer && refusal.abort();
  const ask = () => others.postMessage(question);
  ask();
  const asking = setInterval(ask, 200);
  const limit = setTimeout(() => refusal.abort(), patience);
  const end = () => {
    clearTimeout(limit);
    clearInterval(asking);
    others.close();
  };
  return [refusal.signal, end];
}
