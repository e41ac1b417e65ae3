import { useState } from "react";
import { print } from "../../core/print.ts";
import { translateKey } from "../../core/language/translations.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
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
  const name = title || translateKey("A00001");
  const address = safeWebAddress(url);
  useWaitingAnnouncement(address && isLoading ? "正在打开网页" : undefined, "加载完成");
  const loaded = () => {
    print("WebView加载进度: 100%");
    setLoading(false);
  };
  return (
    <ScreenFrame title={name} isTitleFirst>
      {address ? (
        <div className={styles["page"]}>
          <iframe title={name} src={address} sandbox={mayDo} onLoad={loaded} />
          {isLoading && (
            <div className={styles["loading"]}>
              <ProgressRing label="正在打开网页" />
            </div>
          )}
        </div>
      ) : (
        <p>这个网页的地址不安全，不能打开。</p>
      )}
    </ScreenFrame>
  );
}
