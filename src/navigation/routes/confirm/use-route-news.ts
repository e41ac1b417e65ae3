import { useEffect, useRef } from "react";
import { useIsShown } from "../../../ui/behaviours/use-shown.ts";
import { usePage, useUi } from "../../../ui/pages/page-context.ts";
import type { RouteConfirmState } from "./route-confirm-state.ts";

export const planning = "正在规划路线...";

/** A screen reader first says what it has landed on. */
const landing = 800;
/** A reader whose focus moves now says that over everything else. */
const moving = 100;
/** Whoever waits longer hears why. */
const patience = 1000;

/** Says what has come of the last press, or of opening the page: once, and to nobody who has gone on. */
export function useRouteNews(news: RouteConfirmState["news"], isLoading: boolean) {
  const { announcer } = useUi();
  const { phase } = usePage();
  const isReady = useIsShown() && phase === "standing";
  const readySince = useRef(0);
  const told = useRef<object>(undefined);

  useEffect(() => {
    if (isReady) readySince.current = performance.now();
  }, [isReady]);
  useEffect(() => {
    if (!isReady || !news || told.current === news) return;
    const timer = setTimeout(
      () => {
        told.current = news;
        announcer.announce(news.text);
      },
      Math.max(moving, readySince.current + landing - performance.now()),
    );
    return () => clearTimeout(timer);
  }, [announcer, isReady, news]);
  useEffect(() => {
    if (!isReady || !isLoading) return;
    const timer = setTimeout(() => announcer.announce(planning), patience);
    return () => clearTimeout(timer);
  }, [announcer, isReady, isLoading]);
}
