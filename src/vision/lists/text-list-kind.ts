import { withoutSymbols } from "./without-symbols.ts";

/** In what the two lists differ. */
export type TextListKind = {
  /** As the log calls it. */
  readonly name: string;
  readonly hasSymbolFilter: boolean;
  /** Stands between two entries where they are copied or read aloud. */
  readonly separator: string;
  readonly entriesOf: (lines: readonly string[], hideSymbols: boolean) => readonly string[];
};

export const plainTextList: TextListKind = {
  name: "TextListScreen",
  hasSymbolFilter: false,
  separator: "\n\n",
  entriesOf: (lines) => lines,
};

export const documentTextList: TextListKind = {
  name: "DocumentTextListScreen",
  hasSymbolFilter: true,
  separator: "\n",
  entriesOf: (lines, hideSymbols) =>
    lines
      .flatMap((text) => (hideSymbols ? withoutSymbols(text) : text).split(/\r\n|\r|\n/))
      .filter((line) => line.trim() !== ""),
};
