import { useEffect, useRef, useState } from "react";
import { print } from "../../core/print.ts";
import { translateKey } from "../../core/language/translations.ts";
import { hasNetworkConnection } from "../../platform/phone/connectivity.ts";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import notice from "../notice.module.css";
import { safeWebAddress } from "./safe-web-address.ts";
import type { WebPage } from "./web-page-route.ts";
import styles from "./web-page-screen.module.css";

const waiting = "正在打开网页";
const loadedText = "加载完成";
/** So long, in milliseconds, a web host may be silent. */
const patience = 20_000;

/** Its links may also call somebody, or open a page in a window of its own. */
const mayDo = [
  "allow-scripts",
  "allow-forms",
  "allow-popups",
  "allow-popups-to-escape-sandbox",
  "allow-top-navigation-to-custom-protocols",
].join(" ");

/** The page runs in a frame of its own, from which neither the app nor what it stores can be reached. */
export function WebPageScreen({ args: { url, title } }: PageProps<WebPage>) {
  const { announcer } = useUi();
  const heading = useRef<HTMLHeadingElement>(null);
  const address = safeWebAddress(url);
  const { failure, isReached, lookAgain } = useReach(address);
  const [hasLoaded, setLoaded] = useState(false);
  const isLoading = !failure && !(isReached && hasLoaded);
  const name = title || translateKey("A00001");
  useWaitingAnnouncement(address && isLoading ? waiting : undefined, failure ? undefined : loadedText);
  useArrivalAnnouncement(failure);
  useFocusRescue(heading, failure ?? "page");
  const loaded = () => {
    print("WebView加载进度: 100%");
    setLoaded(true);
    // A link has led to another page.
    if (!isLoading) announcer.announce(loadedText);
  };
  const retry = () => {
    setLoaded(false);
    lookAgain();
  };
  return (
    <ScreenFrame title={name} titleRef={heading} isTitleFirst>
      {!address ? (
        <p>这个网页的地址不安全，不能打开。</p>
      ) : failure ? (
        <div className={notice["notice"]}>
          <p>{failure}</p>
          <PushButton look="primary" onPress={retry}>
            重试
          </PushButton>
        </div>
      ) : (
        <div className={styles["page"]}>
          <iframe title={name} src={address} sandbox={mayDo} onLoad={loaded} />
          {isLoading && (
            <div className={styles["loading"]}>
              <ProgressRing label={waiting} />
            </div>
          )}
        </div>
      )}
    </ScreenFrame>
  );
}

/**
 * Asks for the address beside the frame, which takes the browser's own page of errors, in whatever language that is, for a page
 * like any other.
 */
function useReach(address: string | undefined) {
  const { connectivity, fetch } = useUi().platform;
  const [attempt, setAttempt] = useState(0);
  const [found, setFound] = useState<{ readonly failure?: string }>();
  useEffect(() => {
    if (!address) return;
    const over = new AbortController();
    const look = async () => {
      if (!hasNetworkConnection(await connectivity.kinds())) return { failure: translateKey("A00161") };
      const signal = AbortSignal.any([over.signal, AbortSignal.timeout(patience)]);
      const answer = await fetch(address, { mode: "no-cors", signal }).catch(() => undefined);
      // Another host doesn't say whether it has the page.
      return answer?.ok || answer?.type === "opaque" ? {} : { failure: "加载内容失败" };
    };
    void look().then((outcome) => {
      if (!over.signal.aborted) setFound(outcome);
      over.abort();
    });
    return () => over.abort();
  }, [address, attempt, connectivity, fetch]);
  const lookAgain = () => {
    setFound(undefined);
    setAttempt(attempt + 1);
  };
  return { failure: found?.failure, isReached: found !== undefined, lookAgain };
}
