import { useState } from "react";
import { helpArticleRoute } from "../../account/help/help-article-route.ts";
import type { AccessibilityServiceHelper } from "../../core/screen-reader/accessibility-service-helper.ts";
import { logOf } from "../../core/print.ts";
import { translateKey } from "../../core/language/translations.ts";
import { appRouteTarget } from "../../core/routes/app-route-target.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { ShownProvider } from "../../ui/behaviours/use-shown.ts";
import { usePage, useUi } from "../../ui/pages/page-context.ts";
import { askToWait } from "../../ui/tabs/ask-to-wait.ts";
import type { TabPageProps } from "../../ui/tabs/tab-page.ts";
import { useTabPage } from "../../ui/tabs/use-tab-page.ts";
import { ExploreSwitch } from "./explore/explore-switch.tsx";
import { isExploring, RecognitionBloc, type RecognitionServices } from "./recognition-bloc.ts";
import styles from "./recognition-screen.module.css";
import { RecognitionSubPages, type ShownSubPage } from "./recognition-sub-pages.ts";
import { entryOf, findTypeInfo, listEntries, type RecognitionType } from "../modes/recognition-type.ts";
import { RecognitionModeSelector } from "./toolbar/recognition-mode-selector.tsx";
import { RecognitionToolbar } from "./toolbar/recognition-toolbar.tsx";
import { usePinchZoom } from "./zoom/use-pinch-zoom.ts";
import { ZoomBar } from "./zoom/zoom-bar.tsx";

const log = logOf("RecognitionScreen");

type RecognitionScreenProps = TabPageProps & {
  services: RecognitionServices & { readonly screenReaders: AccessibilityServiceHelper };
  /** What there is to choose from. */
  subPages: readonly ShownSubPage[];
};

const albumTarget = appRouteTarget(["chat", "recognizeAlbumPhoto"]);

/** The tab of the camera: one of several pages, and above and below it what they share. */
export function RecognitionScreen({ tab, services, subPages }: RecognitionScreenProps) {
  const { pages, announcer, platform } = useUi();
  const { camera } = services;
  const types = subPages.map(({ type }) => type);
  const bloc = useBloc(
    () => new RecognitionBloc(services, { tab, pages, announcer, permissions: platform.permissions, types }),
  );
  const { id } = usePage();
  const navigator = useBloc(() => new RecognitionSubPages(bloc, subPages, tab.shown, () => pages.topPage.id !== id));
  const state = useBlocState(bloc);
  useTabPage(tab, {
    // A photo that is already there needs no camera.
    openRoute: (target) =>
      target.actionId === "album" ? services.routes.dispatch(albumTarget) : navigator.openRoute(target),
  });

  const { type } = state;
  // Made once, when first wanted: a change on this page must not draw them anew.
  const [contents] = useState(
    () => new Map(subPages.map(({ type: name, Page }) => [name, <Page key={name} tab={navigator.links.get(name)!} />])),
  );
  const [made, setMade] = useState<readonly RecognitionType[]>([type]);
  if (!made.includes(type)) setMade([...made, type]);

  const { usesCamera } = findTypeInfo(type).camera;
  const pinch = usePinchZoom(camera, usesCamera);
  const openHelp = async () => {
    if (state.lockSources.size > 0) {
      log("当前处于锁定状态，无法打开帮助页面");
      return askToWait(announcer, state.lockSources);
    }
    await pages.open(helpArticleRoute, {
      title: translateKey("A00152"),
      content: translateKey(findTypeInfo(type).helpKey),
    });
  };
  return (
    <div className={styles["screen"]}>
      <h1 className="visually-hidden" tabIndex={-1}>
        {translateKey("A00016")}
      </h1>
      <RecognitionToolbar bloc={bloc} state={state} camera={camera} onHelp={() => void openHelp()}>
        <RecognitionModeSelector
          items={listEntries(types).map((info) => ({ mode: info.type, label: translateKey(info.titleKey) }))}
          selected={entryOf(type)}
          onChange={(target) => {
            if (target !== entryOf(type)) bloc.add({ type: "SwitchRecognitionType", target, fromRoute: false });
            else if (target === type) log("点击了当前页面本体，忽略");
            else log(() => `点击了当前共享入口(${type}->${target})，忽略`);
          }}
          screenReaders={services.screenReaders}
          isHuaweiOrHonorDevice={camera.isHuaweiOrHonorDevice}
        />
      </RecognitionToolbar>
      <div className={styles["pages"]} {...pinch}>
        {made.map((name) => (
          <div key={name} className={styles["page"]} inert={name !== type}>
            <ShownProvider value={navigator.links.get(name)!.shown}>{contents.get(name)}</ShownProvider>
          </div>
        ))}
      </div>
      {isExploring(type) && (
        <ExploreSwitch
          type={type}
          onSwitch={(target) => bloc.add({ type: "SwitchRecognitionType", target, fromRoute: false })}
        />
      )}
      {usesCamera && <ZoomBar camera={camera} />}
    </div>
  );
}
