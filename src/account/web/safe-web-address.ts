import { settings } from "../../core/settings.ts";

/**
 * An address that a server sent, if it may be opened: an encrypted web page, a page of the maker's own web host, or one of
 * the schemes that the caller allows besides. Others, "javascript:" first of all, could act as the app itself.
 */
export function safeWebAddress(address: string, otherSchemes: readonly string[] = []): string | undefined {
  if (!URL.canParse(address)) return undefined;
  const url = new URL(address);
  const isSafe =
    url.protocol === "https:" ||
    (url.protocol === "http:" && url.origin === new URL(settings.webBaseUrl).origin) ||
    otherSchemes.includes(url.protocol.replace(/:$/, ""));
  return isSafe ? url.href : undefined;
}
