import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { requestAccessibilityFocus } from "../../../ui/behaviours/use-accessibility-focus.ts";
import type { TabPageComponent } from "../../../ui/tabs/tab-page.ts";
import type { NavigationTab } from "./navigation-tab.ts";
import { StackedPage } from "./stacked-page.tsx";

/** Keeps the navigation page alive under the page that it opens over itself. */
export function NavigationTabContainer({ navigation, Page }: { navigation: NavigationTab; Page: TabPageComponent }) {
  const subPage = useSyncExternalStore(navigation.subscribe, () => navigation.subPage);
  const [page] = useState(() => <Page tab={navigation.page} />);
  const place = useRef<HTMLDivElement>(null);
  // Wherever the user stood before: the pages on which they chose the journey close at the same time.
  useEffect(() => requestAccessibilityFocus(place.current?.querySelector("h1") ?? null), [subPage]);
  return (
    <>
      <StackedPage shown={navigation.page.shown} isOnTop={!subPage}>
        {page}
      </StackedPage>
      {subPage && (
        <div ref={place}>
          <StackedPage shown={subPage.link.shown} isOnTop>
            <subPage.Page tab={subPage.link} />
          </StackedPage>
        </div>
      )}
    </>
  );
}
