import { useEffect, useRef } from "react";
import { useIsShown } from "../../ui/behaviours/use-shown.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { usePage, useUi } from "../../ui/pages/page-context.ts";
import { choiceSentence, type RouteConfirmState } from "./route-confirm-state.ts";

export const planning = "正在规划路线...";

/** A screen reader first says what it has landed on. */
const landing = 800;
/** A reader whose focus moves now says that over everything else. */
const moving = 100;

/** Says what has come of the last press, or of opening the page: once, and to nobody who has gone on. */
export function useRouteNews({ news, destinationPoi }: RouteConfirmState, isLoading: boolean) {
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
  // Whoever had to wait hears of the routes, also when they are no news otherwise.
  useWaitingAnnouncement(isLoading ? planning : undefined, news ? undefined : choiceSentence(destinationPoi));
}
