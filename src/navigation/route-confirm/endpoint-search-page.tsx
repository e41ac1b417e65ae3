import { useRef } from "react";
import { effectivePoint } from "../../positioning/map-sdk/location-data.ts";
import type { PoiResult } from "../../positioning/map-sdk/poi-result.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import type { PageProps } from "../../ui/pages/page-context.ts";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { SearchAnswer, useSearchNews } from "../search/search-answer.tsx";
import type { SearchNeighbours } from "../search/search-bloc.ts";
import { SearchBox } from "../search/search-box.tsx";
import { KeptPlaces } from "../search/search-home.tsx";
import { SearchResults } from "../search/search-results.tsx";
import { SpokenSearch, type SpokenSearchNeighbours } from "../search/spoken-search.tsx";
import { useSearch } from "../search/use-search.ts";
import styles from "./endpoint-search-page.module.css";
import type { EndpointSearch } from "../page-routes/route-confirm-route.ts";

const nothingFound = "未找到相关结果";

type EndpointSearchPageProps = PageProps<EndpointSearch, PoiResult> & {
  neighbours: Omit<SearchNeighbours, "shown">;
  spoken: SpokenSearchNeighbours;
};

/** Chooses where a way begins or ends. */
export function EndpointSearchPage({ args, close, neighbours, spoken }: EndpointSearchPageProps) {
  const { label, currentLocation } = args;
  const search = useSearch({ currentLocation, nothingFound }, neighbours);
  const { bloc, state, isHome, location, userCity } = search;
  const title = useRef<HTMLHeadingElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useSearchNews(state, content);
  useFocusRescue(title, isHome ? `${state.history.length} ${state.favorites.length}` : undefined);
  return (
    <ScreenFrame title={`选择${label}`} titleRef={title}>
      <div className={styles["bar"]}>
        <SearchBox
          ref={search.box}
          text={search.text}
          hint={`搜索${label}位置`}
          autoFocus={false}
          onChange={search.change}
          onSubmit={() => search.submit(search.text)}
          onClear={search.clear}
        />
        <SpokenSearch
          neighbours={spoken}
          currentLocation={location}
          onHeard={(heard) => bloc.add({ type: "voiceTextShown", text: heard })}
          onSearch={(keyword) => search.submit(keyword, true)}
        />
      </div>
      <div ref={content} className={styles["content"]}>
        {isHome ? (
          <KeptPlaces
            state={state}
            userCity={userCity}
            position={location && effectivePoint(location)}
            onChoose={close}
          />
        ) : (
          <SearchAnswer state={state} nothing={nothingFound}>
            <SearchResults
              state={state}
              userCity={userCity}
              onChoose={close}
              onMore={() => bloc.add({ type: "loadMoreRequested" })}
            />
          </SearchAnswer>
        )}
      </div>
    </ScreenFrame>
  );
}
