import { useEffect, useEffectEvent } from "react";
import type { Tab, TabPageHandlers } from "./tab-page.ts";

/** Connects the page of a tab with the main screen. Name only what the page answers. */
export function useTabPage(tab: Tab, handlers: TabPageHandlers) {
  const openRoute = useEffectEvent<NonNullable<TabPageHandlers["openRoute"]>>((target) => handlers.openRoute?.(target));
  const handleIntent = useEffectEvent<NonNullable<TabPageHandlers["handleIntent"]>>((intent) =>
    handlers.handleIntent?.(intent),
  );
  const hasRoutes = Boolean(handlers.openRoute);
  const hasIntents = Boolean(handlers.handleIntent);
  useEffect(
    () =>
      tab.attach({
        ...(hasRoutes && { openRoute: (target) => openRoute(target) }),
        ...(hasIntents && { handleIntent: (intent) => handleIntent(intent) }),
      }),
    [tab, hasRoutes, hasIntents],
  );
}
