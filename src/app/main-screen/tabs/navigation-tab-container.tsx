import { useState, useSyncExternalStore, type ComponentType } from "react";
import type { SubPages, TabPageProps } from "../../../ui/tabs/tab-page.ts";
import type { NavigationTab } from "./navigation-tab.ts";
import { StackedPage } from "./stacked-page.tsx";

export type NavigationTabPageProps = TabPageProps & { readonly subPages: SubPages };
type ContainerProps = { navigation: NavigationTab; Page: ComponentType<NavigationTabPageProps> };

/** Keeps the navigation page alive under the page that it opens over itself. */
export function NavigationTabContainer({ navigation, Page }: ContainerProps) {
  const subPage = useSyncExternalStore(navigation.subscribe, () => navigation.subPage);
  const [page] = useState(() => <Page tab={navigation.page} subPages={navigation} />);
  return (
    <>
      <StackedPage isShown={!subPage}>{page}</StackedPage>
      {subPage && (
        <StackedPage isShown>
          <subPage.Page tab={subPage.link} />
        </StackedPage>
      )}
    </>
  );
}
