import { useRef, useState } from "react";
import { Button } from "react-aria-components";
import { ownPlace } from "../../positioning/own-place.ts";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { useFocusRescue } from "../../ui/behaviours/use-focus-rescue.ts";
import { Icon } from "../../ui/icons/icon.tsx";
import { useUi, type PageProps } from "../../ui/pages/page-context.ts";
import { PillButton } from "../../ui/controls/pill-button.tsx";
import { PushButton } from "../../ui/controls/push-button.tsx";
import { ScreenFrame } from "../../ui/pieces/screen-frame.tsx";
import { TurningRing } from "../../ui/pieces/turning-ring.tsx";
import { WholeWords } from "../../ui/pieces/whole-words.tsx";
import { routeDetailRoute, routePreviewRoute } from "../preview/preview-route.ts";
import type { JourneyStart } from "../setting-out/journey-start.ts";
import { RouteConfirmBloc, type RouteConfirmNeighbours } from "./route-confirm-bloc.ts";
import { RouteCard } from "./route-card.tsx";
import styles from "./route-confirm-page.module.css";
import { endpointSearchRoute, type EndpointSearch, type WayWish } from "../page-routes/route-confirm-route.ts";
import { shownRoutes, type RouteConfirmState } from "./route-confirm-state.ts";
import { transitLines, TransitPreferences } from "./transit-routes.tsx";
import { planning, useRouteNews } from "./use-route-news.ts";
import { walkingLines } from "./walking-routes.tsx";

type RouteConfirmPageProps = PageProps<WayWish> & {
  neighbours: RouteConfirmNeighbours;
  journeys: JourneyStart;
};

/** Compares the ways to a place, on foot and by bus and metro, and sets out on one. */
export function RouteConfirmPage({ args, neighbours, journeys }: RouteConfirmPageProps) {
  const ui = useUi();
  const bloc = useBloc(() => new RouteConfirmBloc(args, neighbours));
  const state = useBlocState(bloc);
  const { travelMode } = state;
  const { isLoading, error, count } = shownRoutes(state);
  const selected = travelMode === "walking" ? state.selectedRouteIndex : state.selectedTransitIndex;
  const answer = useRef<HTMLElement>(null);
  const [isRetried, setRetried] = useState(false);
  useRouteNews(state, isLoading);
  useAnswerFocus(answer, isLoading || !isRetried ? undefined : `${travelMode} ${error} ${count}`);

  const start = () => {
    const { journey } = bloc;
    if (journey) void journeys.start(journey, ui);
  };
  const preview = () => {
    const { journey } = bloc;
    if (!journey) return;
    const route = state.routes[state.selectedRouteIndex];
    if (travelMode === "walking") void ui.pages.open(routePreviewRoute, { route: route!, journey });
    else void ui.pages.open(routeDetailRoute, { journey, startName: state.originPoi?.name ?? ownPlace });
  };
  const retry = () => {
    setRetried(true);
    bloc.add({ type: "retried" });
  };
  const isBarShown = travelMode === "walking" || isLoading || count > 0;
  return (
    <ScreenFrame
      title="路线规划"
      footer={
        isBarShown && (
          <div className={styles["actions"]}>
            <PushButton isDisabled={isLoading || count === 0} onPress={preview}>
              路线详情
            </PushButton>
            <PushButton look="primary" isDisabled={isLoading || count === 0} onPress={start}>
              <Icon name="navigation" /> 开始导航
            </PushButton>
          </div>
        )
      }
    >
      <Endpoints state={state} bloc={bloc} />
      <div className={styles["modes"]}>
        <PillButton
          label="步行"
          spokenLabel="步行导航"
          selected={travelMode === "walking"}
          onPress={() => bloc.add({ type: "modeChosen", mode: "walking" })}
        />
        <PillButton
          label="公交地铁"
          spokenLabel="公交地铁导航"
          selected={travelMode === "transit"}
          onPress={() => bloc.add({ type: "modeChosen", mode: "transit" })}
        />
      </div>
      {travelMode === "transit" && (
        <TransitPreferences
          chosen={state.transitPreference}
          onChoose={(preference) => bloc.add({ type: "preferenceChosen", preference })}
        />
      )}
      <section ref={answer}>
        {isLoading || error ? (
          <div className={styles["sentence"]}>
            {isLoading && <TurningRing />}
            <p>{isLoading ? planning : error}</p>
            {/* The same button while it tries: the reader's focus stays on it. */}
            {(error || isRetried) && <PushButton onPress={retry}>重试</PushButton>}
          </div>
        ) : (
          <ul key={travelMode} className={styles["list"]}>
            {cardsOf(state).map((lines, index) => (
              <li key={index}>
                <RouteCard
                  lines={lines}
                  isSelected={index === selected}
                  onSelect={() => bloc.add({ type: "routeSelected", index })}
                />
              </li>
            ))}
          </ul>
        )}
      </section>
    </ScreenFrame>
  );
}

const cardsOf = ({ travelMode, routes, transitRoutes }: RouteConfirmState) =>
  travelMode === "walking"
    ? routes.map((route, i) => walkingLines(route, i + 1))
    : transitRoutes.map((route, i) => transitLines(route, i + 1));

/** Once another try has brought routes, its button has gone: the reader goes on with the first of them. */
function useAnswerFocus(section: React.RefObject<HTMLElement | null>, rest: string | undefined) {
  const [first] = useState(() => ({
    get current() {
      return section.current?.querySelector("button") ?? null;
    },
  }));
  useFocusRescue(first, rest);
}

function Endpoints({ state, bloc }: { state: RouteConfirmState; bloc: RouteConfirmBloc }) {
  const { pages } = useUi();
  const { originPoi, destinationPoi, currentLocation } = state;
  const change = async (label: EndpointSearch["label"], type: "originChanged" | "destinationChanged") => {
    const place = await pages.open(endpointSearchRoute, { label, currentLocation });
    if (place) bloc.add({ type, place });
  };
  return (
    <div className={styles["endpoints"]}>
      <Button className={styles["endpoint"]!} onPress={() => void change("起点", "originChanged")}>
        <span>起点</span> <WholeWords>{originPoi?.name ?? ownPlace}</WholeWords>
      </Button>
      <Button className={styles["endpoint"]!} onPress={() => void change("终点", "destinationChanged")}>
        <span>终点</span> <WholeWords>{destinationPoi.name}</WholeWords>
      </Button>
      <Button
        className={styles["swap"]!}
        aria-label="交换起点和终点"
        onPress={() => bloc.add({ type: "endpointsSwapped" })}
      >
        <Icon name="swap" />
      </Button>
    </div>
  );
}
