/** What is shorter goes to the engine in one piece: each piece begins with a small pause. */
const longestPiece = 60;

/** Cuts a long text between its sentences, and an endless sentence at its commas. */
export function speechPieces(text: string): string[] {
  const pieces: string[] = [];
  for (const sentence of text.match(/[^。！？!?；;\n]*[。！？!?；;\n]*/g) ?? []) {
    const parts = sentence.length > longestPiece ? (sentence.match(/[^，,、]*[，,、]*/g) ?? []) : [sentence];
    for (const part of parts) {
      const last = pieces.at(-1);
      if (last !== undefined && last.length + part.length <= longestPiece) pieces[pieces.length - 1] = last + part;
      else if (part !== "") pieces.push(part);
    }
  }
  return pieces;
}
