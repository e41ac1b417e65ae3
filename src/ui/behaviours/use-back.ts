import { useEffect, useEffectEvent } from "react";
import { usePage, useUi } from "../pages/page-context.ts";

/** The page's own way with the phone's back key, instead of closing. */
export function useBack(handler: () => void) {
  const { pages } = useUi();
  const { id } = usePage();
  const pressed = useEffectEvent(handler);
  useEffect(() => pages.onBack(id, () => pressed()), [pages, id]);
}
