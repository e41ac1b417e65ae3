import { useEffect, useRef, useState } from "react";
import { Button } from "react-aria-components";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { effectivePoint } from "../../positioning/map-sdk/location-data.ts";
import { requestAccessibilityFocus, useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { useIsShown, useShown } from "../../ui/behaviours/use-shown.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { usePage, useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { ProgressRing } from "../../ui/pieces/progress-ring.tsx";
import { placeRoute } from "../place/place-route.ts";
import { SearchBloc, type SearchNeighbours } from "./search-bloc.ts";
import { SearchBox } from "./search-box.tsx";
import { CentreCard, SearchHome } from "./search-home.tsx";
import styles from "./search-page.module.css";
import { placeKeyOf, SearchResults } from "./search-results.tsx";
import type { SearchSettings } from "./search-route.ts";
import { nothingFound, type SearchState } from "./search-state.ts";
import { SpokenSearch, type SpokenSearchNeighbours } from "./spoken-search.tsx";

type SearchPageProps = PageProps<SearchSettings> & {
  neighbours: Omit<SearchNeighbours, "shown">;
  spoken: SpokenSearchNeighbours;
};

/** Finds a place by typing, by voice or by its kind. */
export function SearchPage({ args, neighbours, spoken }: SearchPageProps) {
  const { pages, platform } = useUi();
  const { currentLocation, centerPoi, initialKeyword = "", autofocus = false } = args;
  const shown = useShown();
  const bloc = useBloc(() => new SearchBloc(args, { ...neighbours, shown }));
  const state = useBlocState(bloc);
  const [text, setText] = useState(initialKeyword);
  const box = useRef<HTMLInputElement>(null);
  const title = useRef<HTMLHeadingElement>(null);
  const content = useRef<HTMLElement>(null);
  const [start] = useState(() => ({
    /** Whoever is looking for something already is led by what is found. */
    get current() {
      return bloc.state.query ? null : autofocus ? box.current : title.current;
    },
  }));

  useAccessibilityFocus(start);
  useNews(state, content);
  const isHome = text === "" && state.query === "" && !state.errorMessage;
  useFocusRescue(title, isHome ? `${state.history.length} ${state.favorites.length}` : undefined);

  const location = neighbours.whereabouts.known(currentLocation);
  const userCity = state.city ?? location?.city;
  const open = async (place: PoiResult) => {
    platform.system.hideKeyboard();
    await bloc.recordSearchHistory(text.trim() || place.name, place);
    void pages.open(placeRoute, { place, currentLocation: location });
  };
  const clear = () => {
    setText("");
    bloc.add({ type: "cleared" });
    box.current?.focus();
  };
  const submit = (keyword: string) => {
    platform.system.hideKeyboard();
    setText(keyword);
    bloc.add({ type: "submitted", keyword });
  };
  const searchNearby = (keyword: string) => {
    platform.system.hideKeyboard();
    setText(keyword);
    bloc.add({ type: "nearbyRequested", keyword });
  };

  return (
    <div className={styles["page"]}>
      <h1 ref={title} tabIndex={-1} className="visually-hidden">
        搜索
      </h1>
      <header className={styles["bar"]}>
        <Button className={styles["back"]!} aria-label="返回" onPress={pages.back}>
          <Icon name="back" size={28} />
        </Button>
        <SearchBox
          ref={box}
          text={text}
          hint={centerPoi ? `搜索「${centerPoi.name}」周边` : "搜索目的地"}
          autoFocus={autofocus && initialKeyword === ""}
          onChange={(next, isComposing) => {
            setText(next);
            bloc.add({ type: "queryChanged", text: next, isComposing });
          }}
          onSubmit={() => submit(text)}
          onClear={clear}
        />
        <SpokenSearch
          neighbours={spoken}
          currentLocation={location}
          onHeard={(heard) => bloc.add({ type: "voiceTextShown", text: heard })}
          onSearch={submit}
          onFound={(name, place) => {
            setText(name);
            bloc.add({ type: "queryChanged", text: name });
            return bloc.recordSearchHistory(name, place);
          }}
        />
      </header>
      {state.voiceText && (
        <p className={styles["voice"]}>
          <Icon name="microphone" size={18} /> 语音识别：{state.voiceText}
        </p>
      )}
      <main ref={content} className={styles["content"]}>
        {isHome ? (
          <SearchHome
            state={state}
            userCity={userCity}
            position={location && effectivePoint(location)}
            centerPoi={centerPoi}
            onCategory={searchNearby}
            onChoose={(place) => void open(place)}
            onClearHistory={() => bloc.add({ type: "historyCleared" })}
          />
        ) : (
          <Answer state={state}>
            {centerPoi && <CentreCard place={centerPoi} userCity={userCity} />}
            <SearchResults
              state={state}
              userCity={userCity}
              onChoose={(place) => void open(place)}
              onMore={() => bloc.add({ type: "loadMoreRequested" })}
            />
          </Answer>
        )}
      </main>
    </div>
  );
}

/** The list, or what stands in its place. */
function Answer({ state, children }: { state: SearchState; children: React.ReactNode }) {
  const { isLoading, isInputPending, errorMessage, results } = state;
  if (isLoading || isInputPending) return <ProgressRing label="正在搜索" />;
  if (!errorMessage && results.length > 0) return children;
  return (
    <p className={styles["sentence"]} tabIndex={-1} data-sentence>
      {errorMessage ?? nothingFound}
    </p>
  );
}

/** Brings the reader to what is new, once the page stands, and says what it doesn't read by itself. */
function useNews({ landing, news }: SearchState, content: React.RefObject<HTMLElement | null>) {
  const { announcer, platform } = useUi();
  const { phase } = usePage();
  const isShown = useIsShown();
  const done = useRef<object>(undefined);
  const isReady = phase === "standing" && isShown;

  useEffect(() => {
    const latest = landing ?? news;
    if (!isReady || !latest || done.current === latest) return;
    // By then the button that was pressed has gone, and the focus with it.
    const frame = requestAnimationFrame(() => {
      done.current = latest;
      const isLost = !document.activeElement || document.activeElement === document.body;
      const target = landing?.place
        ? `[data-place="${CSS.escape(placeKeyOf(landing.place))}"]`
        : isLost && landing && "[data-sentence]";
      const element = target ? content.current?.querySelector<HTMLElement>(target) : undefined;
      requestAccessibilityFocus(element ?? null);
      const isRead = element?.matches("[data-sentence]") && platform.screenReader.isOn;
      if (news && !isRead) announcer.announce(news.text);
    });
    return () => cancelAnimationFrame(frame);
  }, [announcer, content, isReady, landing, news, platform]);
}
