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
 * Tells when a page says that it has the databases, or else after so many milliseconds. One that has just been left says nothing
 * any more. Returns the way to ask no longer.
 */
export function askWhoHas(databases: string, patience: number, refused: () => void) {
  const others = new BroadcastChannel(databases);
  others.onmessage = ({ data }) => data === answer && refused();
  const ask = () => others.postMessage(question);
  ask();
  const asking = setInterval(ask, 200);
  const limit = setTimeout(refused, patience);
  return () => {
    clearTimeout(limit);
    clearInterval(asking);
    others.close();
  };
}
