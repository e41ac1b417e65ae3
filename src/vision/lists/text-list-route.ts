import { pageRoute } from "../../core/page-route.ts";

export type TextListArgs = {
  readonly lines: readonly string[];
  /** The photo that the text was read from. */
  readonly imagePath?: string | undefined;
  readonly title: string;
};

/** Texts as they are, one an entry: a message of the conversation. */
export const textListRoute = pageRoute<TextListArgs>("/text-list");

/** A document that has been read, line by line. */
export const documentTextListRoute = pageRoute<TextListArgs>("/document-text-list");
