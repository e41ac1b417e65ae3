type Pieces = AsyncIterable<string>;

const unfinished = /[^。！？；!?;\n]*$/;

/**
 * An answer that may be cut off. Then its last whole sentence is the last one that is told, and `cutOff` says what comes in place of
 * the rest. The first sentence is passed on as it is written: somebody waits for it. While it is read aloud, the others get whole.
 */
export async function* wholeSentences(pieces: Pieces, cutOff: () => string | undefined): Pieces {
  let rest = "";
  let hasBegun = false;
  let hasSentence = false;
  for await (const piece of pieces) {
    rest += piece;
    hasBegun ||= piece !== "";
    const begin = rest.search(unfinished);
    hasSentence ||= begin > 0;
    const text = hasSentence ? rest.slice(0, begin) : rest;
    rest = rest.slice(text.length);
    if (text) yield text;
  }
  const end = hasBegun ? (cutOff() ?? rest) : "";
  if (end) yield end;
}
