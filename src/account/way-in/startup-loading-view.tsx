import { useEffect, useRef, useState } from "react";
import { useArrivalAnnouncement } from "../../ui/behaviours/use-arrival-announcement.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useWaitingAnnouncement } from "../../ui/behaviours/use-waiting-announcement.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import styles from "./startup-loading-view.module.css";

const patience = 1200;

type StartupLoadingViewProps = {
  /** What is under way. */
  label?: string;
  /** What has to be heard first. */
  notice?: string | undefined;
};

/** What is seen while the way in finds out where to go next. Whoever can't see it hears it when it takes long. */
export function StartupLoadingView({ label = "正在启动", notice }: StartupLoadingViewProps) {
  const { platform } = useUi();
  const title = useRef<HTMLHeadingElement>(null);
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(true), patience);
    return () => clearTimeout(timer);
  }, []);
  useArrivalAnnouncement(isLong ? notice : undefined);
  useWaitingAnnouncement(isLong && notice === undefined ? `${label}，请稍候` : undefined);
  useFocusRescue(title, isLong ? label : undefined);
  return (
    <main className={styles["view"]}>
      <h1 ref={title} tabIndex={-1} aria-label="Kestrova">
        <img src={platform.assets.url("assets/image/Logo.png")} alt="" />
      </h1>
      <ProgressRing label={label} />
    </main>
  );
}
