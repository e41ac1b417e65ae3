import { AppInFront } from "../core/app-in-front.ts";
import { ShownPart } from "../core/shown.ts";
import { PageStack } from "../ui/pages/page-stack.ts";
import type { startTestApp } from "./test-app.ts";

/** What surrounds the page of a tab in an app without pages. The page is shown and hidden by hand. */
export function openTestTab({ get, phone }: Awaited<ReturnType<typeof startTestApp>>) {
  const shown = new ShownPart(get(AppInFront));
  const locks = new Set<string>();
  const announced: string[] = [];
  const tab = {
    shown,
    attach: () => () => {},
    lock: (source: string) => void locks.add(source),
    unlock: (source: string) => void locks.delete(source),
    ready: () => {},
  };
  const announcer = { announce: (text: string) => void announced.push(text) };
  const pages = get(PageStack);
  return { shown, locks, announced, pages, surroundings: { tab, pages, announcer, platform: phone.platform } };
}
