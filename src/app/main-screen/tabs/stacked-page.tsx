import { Suspense, type ReactNode } from "react";
import type { Shown } from "../../../core/shown.ts";
import { ShownProvider } from "../../../ui/behaviours/use-shown.ts";
import { PageFailureBoundary } from "../../../ui/pages/page-failure.tsx";
import styles from "./stacked-page.module.css";

type StackedPageProps = { shown: Shown; isOnTop: boolean; name?: string; children: ReactNode };

/** One of several pages in the same place. Those behind stay alive, undrawn and out of reach; the fault of one is its own. */
export function StackedPage({ shown, isOnTop, name, children }: StackedPageProps) {
  return (
    <div className={styles["page"]} data-tab={name} inert={!isOnTop}>
      <ShownProvider value={shown}>
        <PageFailureBoundary>
          <Suspense>{children}</Suspense>
        </PageFailureBoundary>
      </ShownProvider>
    </div>
  );
}
