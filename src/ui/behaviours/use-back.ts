import { useEffect, useEffectEvent } from "react";
import { flushSync } from "react-dom";
import { usePage, useUi } from "../pages/page-context.ts";

/** The page's own way with the phone's back key, instead of closing. Without a handler all stays as it was. */
export function useBack(handler: (() => void) | undefined) {
  const { pages } = useUi();
  const { id } = usePage();
  const pressed = useEffectEvent(() => handler?.());
  const isWanted = handler !== undefined;
  // At once: until an overlay has gone, what lies under it can't take the focus back.
  useEffect(() => (isWanted ? pages.onBack(id, () => flushSync(pressed)) : undefined), [pages, id, isWanted]);
}
