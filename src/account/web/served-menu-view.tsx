import { useEffect, useState, type ReactNode, type RefObject } from "react";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import styles from "../notice.module.css";
import { useUi, usePage } from "../../ui/pages/page-context.ts";
import { networkErrorRoute } from "../../ui/network/network-error-route.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../ui/controls/push-button.tsx";
import type { ServedMenu } from "./served-menu.ts";
import type { WebPage } from "./web-page-route.ts";

type ServedMenuViewProps = {
  menu: ServedMenu;
  /** The page's title, from which the screen reader goes on when the list has gone. */
  title: RefObject<HTMLElement | null>;
  children: (items: readonly WebPage[]) => ReactNode;
};

const errorPageDelay = 100;

/** The last known menu at once, and the newest when it has come. */
export function ServedMenuView({ menu, title, children }: ServedMenuViewProps) {
  const { pages } = useUi();
  const { id } = usePage();
  const [isLoading, setLoading] = useState(menu.items.length === 0);
  const [error, setError] = useState<string>();
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    let isHere = true;
    let timer: ReturnType<typeof setTimeout>;
    void menu.load().then((failure) => {
      if (!isHere) return;
      setLoading(false);
      // Whoever has gone on to one of its pages reads that, and comes back to the list that they know.
      if (failure !== undefined && menu.items.length > 0 && pages.top.id !== id) return;
      setError(failure);
      if (failure !== undefined) timer = setTimeout(() => void pages.open(networkErrorRoute, failure), errorPageDelay);
    });
    return () => {
      isHere = false;
      clearTimeout(timer);
    };
  }, [menu, attempt]);
  useWaitingAnnouncement(isLoading ? "加载中..." : undefined, error === undefined ? "加载完成" : undefined);
  useFocusRescue(title, isLoading ? undefined : (error ?? "menu"));

  if (isLoading || error !== undefined) {
    return (
      <div className={styles["notice"]}>
        {isLoading ? <ProgressRing label="加载中..." /> : <p>{error}</p>}
        {!isLoading && (
          <PushButton
            look="primary"
            onPress={() => {
              setLoading(true);
              setAttempt(attempt + 1);
            }}
          >
            重试
          </PushButton>
        )}
      </div>
    );
  }
  return children(menu.items);
}
