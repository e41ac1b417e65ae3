import { useEffect, useRef, type ReactNode, type RefObject } from "react";
import { requestAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useIsShown } from "../../ui/behaviours/use-shown.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { usePage, useUi } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import styles from "./search-page.module.css";
import { placeKeyOf } from "./search-results.tsx";
import { nothingFound, type SearchState } from "./search-state.ts";

const searching = "正在搜索";

type SearchAnswerProps = { state: SearchState; nothing?: string; children: ReactNode };

/** The list, or what stands in its place. */
export function SearchAnswer({ state, nothing = nothingFound, children }: SearchAnswerProps) {
  const { isLoading, isInputPending, isLoadingMore, errorMessage, results } = state;
  useWaitingAnnouncement(isLoading || isLoadingMore ? searching : undefined);
  if (isLoading || isInputPending) return <ProgressRing label={searching} />;
  if (!errorMessage && results.length > 0) return children;
  return (
    <p className={styles["sentence"]} tabIndex={-1} data-sentence>
      {errorMessage ?? nothing}
    </p>
  );
}

/** Brings the reader to what is new, once the page stands, and says what it doesn't read by itself. */
export function useSearchNews({ landing, news }: SearchState, content: RefObject<HTMLElement | null>) {
  const { announcer, platform } = useUi();
  const { phase } = usePage();
  const isShown = useIsShown();
  const done = useRef<object>(undefined);
  const isReady = phase === "standing" && isShown;

  useEffect(() => {
    const latest = landing ?? news;
    if (!isReady || !latest || done.current === latest) return;
    // By then the button that was pressed has gone, and the focus with it.
    const frame = requestAnimationFrame(() => {
      done.current = latest;
      const isLost = !document.activeElement || document.activeElement === document.body;
      const target = landing?.place
        ? `[data-place="${CSS.escape(placeKeyOf(landing.place))}"]`
        : isLost && landing && "[data-sentence]";
      const element = target ? content.current?.querySelector<HTMLElement>(target) : undefined;
      requestAccessibilityFocus(element ?? null);
      const isRead = element?.matches("[data-sentence]") && platform.screenReader.isOn;
      if (news && !isRead) announcer.announce(news.text);
    });
    return () => cancelAnimationFrame(frame);
  }, [announcer, content, isReady, landing, news, platform]);
}
