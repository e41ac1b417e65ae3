const symbol = String.raw`[!-/:-@[-${"`"}{-~]`;
/** Without these "0.25克" would be a hundred times as much, and "-18℃" no longer cold. */
const belongsToNumber = String.raw`(?<=\d)(?:%|${symbol}(?=\d))|(?<![A-Za-z\d])[-<>](?=\d)`;
const hidden = new RegExp(`(?!${belongsToNumber})(?:[A-Za-z]|${symbol})`, "g");

/** Leaves out Latin letters and ASCII symbols, but no symbol that a number needs. */
export const withoutSymbols = (text: string) => text.replace(hidden, "");
