import { jsonMap } from "../configuration/safe-json-parser.ts";
import { printed } from "../printed-form.ts";

/** What a link or a launcher action asks for, before anybody knows which route that is. */
export type OutsideEntry = {
  readonly intentAlias: string;
  readonly actionId?: string | undefined;
  readonly params: Readonly<Record<string, string>>;
};

const aliasesByHost = new Map([
  ["lookout", "capture_photo"],
  ["auto-explore", "auto_explore"],
  ["manual-explore", "manual_explore"],
  ["document", "scan_document"],
  ["text", "scan_text"],
  ["chat", "open_chat"],
  ["settings", "open_settings"],
  ["navigation", "open_navigation"],
  ["scan-card", "scan_card"],
  ["recognize-latest-photo", "recognize_latest_photo"],
  ["recognize-album-photo", "recognize_album_photo"],
]);

/** Read from the text: before Chromium 130 a `URL` finds no host in an address of the app's own kind. */
export function parseDeepLink(link: string): OutsideEntry | undefined {
  const [, host = "", query] = /^\s*kestrova:\/\/([^/?#\s]*)[^?#]*(?:\?([^#]*))?/i.exec(link) ?? [];
  const intentAlias = aliasesByHost.get(host.toLowerCase());
  if (intentAlias === undefined) return undefined;
  const parameters = new URLSearchParams(query);
  return { intentAlias, actionId: parameters.get("action") ?? undefined, params: Object.fromEntries(parameters) };
}

/** The native side hands over a map, or only the alias. */
export function readQuickAction(value: unknown): OutsideEntry | undefined {
  if (typeof value === "string") return { intentAlias: value, params: {} };
  const { intentName, actionId, params } = jsonMap(value) ?? {};
  if (typeof intentName !== "string") return undefined;
  return {
    intentAlias: intentName,
    actionId: typeof actionId === "string" ? actionId : undefined,
    params: Object.fromEntries(
      Object.entries(jsonMap(params) ?? {}).map(([name, parameter]) => [name, printed(parameter)]),
    ),
  };
}
