import { Suspense, type ReactNode } from "react";
import { TabShownProvider, useTabShown } from "../../../ui/tabs/tab-shown.ts";
import styles from "./stacked-page.module.css";

type StackedPageProps = { isShown: boolean; name?: string; children: ReactNode };

/** One of several pages in the same place. Those behind stay alive, undrawn and out of reach. */
export function StackedPage({ isShown, name, children }: StackedPageProps) {
  const isTabShown = useTabShown();
  return (
    <div className={styles["page"]} data-tab={name} inert={!isShown}>
      <TabShownProvider value={isTabShown && isShown}>
        <Suspense>{children}</Suspense>
      </TabShownProvider>
    </div>
  );
}
