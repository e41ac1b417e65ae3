import { Suspense, type ReactNode } from "react";
import type { Shown } from "../../../core/shown.ts";
import { ShownProvider } from "../../../ui/behaviours/use-shown.ts";
import styles from "./stacked-page.module.css";

type StackedPageProps = { shown: Shown; isOnTop: boolean; name?: string; children: ReactNode };

/** One of several pages in the same place. Those behind stay alive, undrawn and out of reach. */
export function StackedPage({ shown, isOnTop, name, children }: StackedPageProps) {
  return (
    <div className={styles["page"]} data-tab={name} inert={!isOnTop}>
      <ShownProvider value={shown}>
        <Suspense>{children}</Suspense>
      </ShownProvider>
    </div>
  );
}
