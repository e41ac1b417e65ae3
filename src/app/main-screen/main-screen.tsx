import { useDeferredValue, useEffect, useRef, useState, type ReactNode } from "react";
import type { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { translateKey } from "../../core/language/translations.ts";
import { requestAccessibilityFocus, useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useShown } from "../../ui/behaviours/use-shown.ts";
import type { TabPageComponent } from "../../ui/tabs/tab-page.ts";
import { useUi } from "../../ui/pages/page-context.ts";
import { ModeBar } from "../../ui/controls/mode-bar.tsx";
import { MainBloc, type MainBlocServices } from "./main-bloc.ts";
import { MainNavigator, type MainNavigatorServices } from "./main-navigator.ts";
import styles from "./main-screen.module.css";
import { NavigationTabContainer } from "./tabs/navigation-tab-container.tsx";
import { StackedPage } from "./tabs/stacked-page.tsx";
import { tabItems, type TabId } from "./tabs/tab-items.ts";
import { useKeyboardVisible } from "./use-keyboard-visible.ts";

type TabPages = Readonly<Record<TabId, TabPageComponent>>;
export type MainScreenServices = MainBlocServices & MainNavigatorServices & { readonly events: AppEventBusService };

/** The app's home: four tabs, each with a page of its own that stays alive. */
export function MainScreen({ services, tabPages }: { services: MainScreenServices; tabPages: TabPages }) {
  const { pages, platform, announcer, app } = useUi();
  const shown = useShown();
  const stack = useRef<HTMLElement>(null);
  // What lies over the page of a tab has a title of its own.
  const titleOf = (tab: TabId) =>
    [...(stack.current?.querySelectorAll<HTMLElement>(`[data-tab="${tab}"] h1`) ?? [])].find(
      (title) => !title.closest("[inert]"),
    ) ?? null;

  const bloc = useBloc(() => new MainBloc(services, announcer));
  const navigator = useBloc(
    () =>
      new MainNavigator(bloc, services, {
        pages,
        files: platform.files,
        app,
        page: shown,
        focusTab: (tab) => requestAccessibilityFocus(titleOf(tab)),
      }),
  );
  const { tab: current } = useBlocState(bloc);
  const [firstFocus] = useState(() => ({
    get current() {
      return titleOf(bloc.state.tab);
    },
  }));
  useAccessibilityFocus(firstFocus);

  // Made once: a switch of the tab must not draw the pages anew.
  const [contents] = useState(() => tabContents(tabPages, navigator));
  const isFirstPageDrawn = useDeferredValue(true, false);
  const [isNavigationMade, makeNavigation] = useState(false);
  if (current === "navigation" && !isNavigationMade) makeNavigation(true);
  const isMade = (tab: TabId) => tab === current || (tab === "navigation" ? isNavigationMade : isFirstPageDrawn);

  const isKeyboardVisible = useKeyboardVisible(services.events);
  const hasBar = !isKeyboardVisible || current === "navigation";
  useEffect(() => {
    for (const { icon, selectedIcon } of tabItems) {
      for (const image of [icon, selectedIcon]) new Image().src = platform.assets.url(image);
    }
  }, [platform]);

  return (
    <div className={styles["screen"]}>
      <main ref={stack} className={styles["pages"]}>
        {tabItems.map(({ tab }) => (
          <StackedPage key={tab} name={tab} shown={navigator.tabs[tab].shown} isOnTop={tab === current}>
            {isMade(tab) && contents[tab]}
          </StackedPage>
        ))}
      </main>
      {hasBar && (
        <ModeBar
          label="标签栏"
          items={barItems()}
          selectedIndex={tabItems.findIndex(({ tab }) => tab === current)}
          onSelect={(position) => bloc.add({ type: "TabTapped", tab: tabItems[position]?.tab ?? "recognition" })}
        />
      )}
    </div>
  );
}

function tabContents(pages: TabPages, { tabs, navigation }: MainNavigator): Readonly<Record<TabId, ReactNode>> {
  return {
    recognition: <pages.recognition tab={tabs.recognition} />,
    navigation: <NavigationTabContainer navigation={navigation} Page={pages.navigation} />,
    chat: <pages.chat tab={tabs.chat} />,
    settings: <pages.settings tab={tabs.settings} />,
  };
}

const barItems = () =>
  tabItems.map(({ label, icon, selectedIcon }) => ({
    name: translateKey(label),
    image: icon,
    selectedImage: selectedIcon,
  }));
