import { useRef, useState } from "react";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { VersionIntro } from "./update-routes.ts";
import styles from "./update-pages.module.css";

/** What is new in this version. It stays until it is known whether there is a newer one. */
export function VersionIntroScreen({ lines, onRead }: VersionIntro) {
  const { announcer } = useUi();
  const isRead = useRef(false);
  const [isWaiting, setWaiting] = useState(false);
  useWaitingAnnouncement(isWaiting ? "正在检查更新，请稍候" : undefined);
  const read = () => {
    if (isRead.current) return askToWait(announcer);
    isRead.current = true;
    setWaiting(true);
    onRead();
  };
  return (
    <ScreenFrame
      title="新版本介绍"
      onBack="none"
      footer={
        <PushButton look="primary" onPress={read}>
          知道了
        </PushButton>
      }
    >
      {lines.length > 0 && <p className={styles["lines"]}>{lines.join("。\n")}</p>}
    </ScreenFrame>
  );
}
