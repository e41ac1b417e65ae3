import { useState, useSyncExternalStore } from "react";
import type { TabPageComponent } from "../../../ui/tabs/tab-page.ts";
import type { NavigationTab } from "./navigation-tab.ts";
import { StackedPage } from "./stacked-page.tsx";

/** Keeps the navigation page alive under the page that it opens over itself. */
export function NavigationTabContainer({ navigation, Page }: { navigation: NavigationTab; Page: TabPageComponent }) {
  const subPage = useSyncExternalStore(navigation.subscribe, () => navigation.subPage);
  const [page] = useState(() => <Page tab={navigation.page} />);
  return (
    <>
      <StackedPage shown={navigation.page.shown} isOnTop={!subPage}>
        {page}
      </StackedPage>
      {subPage && (
        <StackedPage shown={subPage.link.shown} isOnTop>
          <subPage.Page tab={subPage.link} />
        </StackedPage>
      )}
    </>
  );
}
