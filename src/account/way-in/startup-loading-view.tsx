import { useEffect } from "react";
import { usePage, useUi } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import styles from "./startup-loading-view.module.css";

const patience = 1500;

/** What is seen while the way in finds out where to go next. Whoever can't see it hears it when it takes long. */
export function StartupLoadingView({ label = "正在启动" }: { /** What is under way. */ label?: string }) {
  const { announcer, pages, platform } = useUi();
  const { id } = usePage();
  useEffect(() => {
    const timer = setTimeout(() => {
      if (pages.top.id === id) announcer.announce(`${label}，请稍候`);
    }, patience);
    return () => clearTimeout(timer);
  }, [announcer, pages, id, label]);
  return (
    <main className={styles["view"]}>
      <h1>
        <img src={platform.assets.url("assets/image/Logo.png")} alt="Kestrova" />
      </h1>
      <ProgressRing label={label} />
    </main>
  );
}
