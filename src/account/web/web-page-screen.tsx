import { useEffect, useRef, useState } from "react";
import { print } from "../../core/print.ts";
import { translateKey } from "../../core/language/translations.ts";
import { hasNetworkConnection } from "../../platform/connectivity.ts";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { PushButton } from "../../ui/pieces/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import notice from "../notice.module.css";
import { safeWebAddress } from "./safe-web-address.ts";
import type { WebPage } from "./web-page-route.ts";
import styles from "./web-page-screen.module.css";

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
  const [isLoading, setLoading] = useState(true);
  const heading = useRef<HTMLHeadingElement>(null);
  const { isOffline, lookAgain } = useMissingNetwork();
  const name = title || translateKey("A00001");
  const address = safeWebAddress(url);
  const offline = translateKey("A00161");
  useWaitingAnnouncement(address && isLoading && !isOffline ? "正在打开网页" : undefined, "加载完成");
  useArrivalAnnouncement(isOffline ? offline : undefined);
  useFocusRescue(heading, isOffline ? undefined : "page");
  const loaded = () => {
    print("WebView加载进度: 100%");
    setLoading(false);
  };
  const retry = () => {
    setLoading(true);
    void lookAgain();
  };
  return (
    <ScreenFrame title={name} titleRef={heading} isTitleFirst>
      {!address ? (
        <p>这个网页的地址不安全，不能打开。</p>
      ) : isOffline ? (
        <div className={notice["notice"]}>
          <p>{offline}</p>
          <PushButton look="primary" onPress={retry}>
            重试
          </PushButton>
        </div>
      ) : (
        <div className={styles["page"]}>
          <iframe title={name} src={address} sandbox={mayDo} onLoad={loaded} />
          {isLoading && (
            <div className={styles["loading"]}>
              <ProgressRing label="正在打开网页" />
            </div>
          )}
        </div>
      )}
    </ScreenFrame>
  );
}

/** Without one the frame would show the browser's own page of errors, in whatever language that is. */
function useMissingNetwork() {
  const { platform, announcer } = useUi();
  const { connectivity } = platform;
  const [isOffline, setOffline] = useState(false);
  useEffect(() => {
    let isHere = true;
    void connectivity.kinds().then((kinds) => isHere && setOffline(!hasNetworkConnection(kinds)));
    return () => void (isHere = false);
  }, [connectivity]);
  const lookAgain = async () => {
    const isMissing = !hasNetworkConnection(await connectivity.kinds());
    setOffline(isMissing);
    if (isMissing) announcer.announce(translateKey("A00161"));
  };
  return { isOffline, lookAgain };
}
