import { useRef, useState } from "react";
import { Button } from "react-aria-components";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { effectivePoint } from "../../positioning/map-sdk/location-data.ts";
import { useAccessibilityFocus } from "../../ui/behaviours/use-accessibility-focus.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { placeRoute } from "../place/place-route.ts";
import { useWayTo } from "../place/use-way-to.ts";
import type { SearchNeighbours } from "./search-bloc.ts";
import { SearchAnswer, useSearchNews } from "./search-answer.tsx";
import { SearchBox } from "./search-box.tsx";
import { CentreCard, SearchHome } from "./search-home.tsx";
import styles from "./search-page.module.css";
import { SearchResults } from "./search-results.tsx";
import type { SearchSettings } from "../page-routes/search-route.ts";
import { SpokenSearch, type SpokenSearchNeighbours } from "./spoken-search.tsx";

import { useSearch } from "./use-search.ts";

type SearchPageProps = PageProps<SearchSettings> & {
  neighbours: Omit<SearchNeighbours, "shown">;
  spoken: SpokenSearchNeighbours;
};

/** Finds a place by typing, by voice or by its kind. */
export function SearchPage({ args, neighbours, spoken }: SearchPageProps) {
  const { pages, platform } = useUi();
  const { centerPoi, initialKeyword = "", autofocus = false } = args;
  const { bloc, state, isHome, location, userCity, text, setText, box, change, submit, clear } = useSearch(
    args,
    neighbours,
  );
  const title = useRef<HTMLHeadingElement>(null);
  const content = useRef<HTMLElement>(null);
  const [start] = useState(() => ({
    /** Whoever is looking for something already is led by what is found. */
    get current() {
      return bloc.state.query ? null : autofocus ? box.current : title.current;
    },
  }));

  useAccessibilityFocus(start);
  useSearchNews(state, content);
  useFocusRescue(title, isHome ? `${state.history.length} ${state.favorites.length}` : undefined);

  const wayTo = useWayTo(spoken);
  const choose = async (place: PoiResult) => {
    platform.system.hideKeyboard();
    await bloc.recordSearchHistory(text.trim() || place.name, place);
    return { place, currentLocation: location };
  };
  const choices = {
    onChoose: async (place: PoiResult) => void pages.open(placeRoute, await choose(place)),
    onLead: async (place: PoiResult) => wayTo(await choose(place)),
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
          onChange={change}
          onSubmit={() => submit(text)}
          onClear={clear}
        />
        <SpokenSearch
          neighbours={spoken}
          currentLocation={location}
          onHeard={(heard) => bloc.add({ type: "voiceTextShown", text: heard })}
          onSearch={(keyword) => submit(keyword, true)}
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
            {...choices}
            onClearHistory={() => bloc.add({ type: "historyCleared" })}
          />
        ) : (
          <SearchAnswer state={state}>
            {centerPoi && <CentreCard place={centerPoi} userCity={userCity} />}
            <SearchResults
              state={state}
              userCity={userCity}
              {...choices}
              onMore={() => bloc.add({ type: "loadMoreRequested" })}
            />
          </SearchAnswer>
        )}
      </main>
    </div>
  );
}
