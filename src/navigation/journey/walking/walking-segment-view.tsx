import { useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import { Group } from "react-aria-components";
import type { ConfigManager } from "../../../core/configuration/config-manager.ts";
import { print } from "../../../core/print.ts";
import type { AppRouteService } from "../../../core/routes/app-route-service.ts";
import type { ShortcutRegistry } from "../../../core/shortcuts/shortcut-registry.ts";
import type { CompassService } from "../../../positioning/compass-service.ts";
import type { LocationProvider } from "../../../positioning/location-provider.ts";
import { MapButton, OwnPlaceButton } from "../../../ui/map/map-button.tsx";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { PlacesAlongTheWay } from "../../places/along-the-way/places-along-the-way.ts";
import type { NavigationDataService } from "../../places/navigation-data-service.ts";
import { ToolTile } from "../../tiles/tool-tile.tsx";
import { useFavorites } from "../../favorites/use-favorites.ts";
import { WayTiles } from "../../tiles/way-tiles.tsx";
import { DebugPanelPlace } from "../debug/debug-panel-place.tsx";
import type { JourneyBloc, JourneyServices } from "../journey-bloc.ts";
import { legKey, segmentIndexOf } from "../journey-state.ts";
import { journeyOverviewRoute } from "../overview/journey-overview-route.ts";
import { useJourney } from "../use-journey.ts";
import { ArrivedBar } from "./arrived-bar.tsx";
import { HeadingRow } from "./heading-row.tsx";
import { ManeuverCard } from "./maneuver-card.tsx";
import { WalkAnswers, type WalkAnswersServices } from "./walk-answers.ts";
import { walkEnds } from "./walk-ends.ts";
import { WalkStatus } from "./walk-status.tsx";
import { WalkingGuide } from "./walking-guide.ts";
import styles from "./walking-segment-view.module.css";

export type WalkingServices = WalkAnswersServices & {
  readonly provider: LocationProvider;
  readonly config: ConfigManager;
  readonly later: JourneyServices["later"];
  readonly placesAlongTheWay: PlacesAlongTheWay;
  readonly compass: CompassService;
  readonly data: NavigationDataService;
  readonly routes: AppRouteService;
  readonly shortcuts: ShortcutRegistry;
};

/** One walk of a journey. */
export function WalkingSegmentView({ bloc, services }: { bloc: JourneyBloc; services: WalkingServices }) {
  const { engine } = bloc;
  const { platform } = useUi();
  const arrived = useJourney(bloc, (state) => state.arrived);
  const hasNoRoute = useJourney(bloc, (state) => state.hasNoRoute);
  const hasDebugPanel = useJourney(bloc, (state) => state.showDebugPanel);
  const [isExpanded, setExpanded] = useState(true);
  const [answers] = useState(() => new WalkAnswers(bloc, services));
  const { config, later } = services;
  const createGuide = () => new WalkingGuide(platform, engine, bloc, config.getConfigDomain("navigation"), later);
  const [guide, setGuide] = useState(createGuide);
  const leg = useJourney(bloc, ({ currentSegment }) => currentSegment && legKey(currentSegment));
  const [ledLeg, setLedLeg] = useState(leg);
  if (leg !== ledLeg) {
    setLedLeg(leg);
    setGuide(createGuide());
  }
  const map = useRef<HTMLDivElement>(null);
  useEffect(() => {
    guide.show(map.current!);
    return () => guide.end();
  }, [guide]);
  // A walk that is only played ends with the developer's mode: the real one is led from here on.
  const followMode = useEffectEvent(() => {
    if (guide.isPlayed && !config.getConfigDomain("navigation").developerMode) setGuide(createGuide());
  });
  useEffect(() => config.watchConfigDomain("navigation", () => followMode()), [config]);
  useShake(services.shortcuts, answers);
  useEffect(services.placesAlongTheWay.travel, [services]);

  return (
    <div className={styles["walk"]}>
      <ManeuverCard bloc={bloc} />
      <HeadingRow bloc={bloc} config={services.config} />
      {hasNoRoute && !arrived && <p className={styles["trouble"]}>路线规划失败</p>}
      <div className={styles["mapPlace"]}>
        <Group ref={map} aria-label="导航地图" className={styles["map"]!} />
        <div className={styles["overlay"]}>
          {!arrived && <MapButton icon="refresh" label="重新规划路线" onPress={() => void guide.findRoute()} />}
          <OwnPlaceButton
            onPress={() => {
              void guide.lookAtUser();
              void answers.tellPlace(platform.screenReader.isOn);
            }}
          />
        </div>
      </div>
      {hasDebugPanel && <DebugPanelPlace bloc={bloc} />}
      {arrived ? (
        <ArrivedBar
          bloc={bloc}
          name={walkEnds(bloc.state).name}
          routes={services.routes}
          onNextStep={() => engine.completeSegment(segmentIndexOf(bloc.state))}
        />
      ) : (
        <>
          <WalkStatus
            bloc={bloc}
            onArrived={() => engine.manualArrival()}
            isExpanded={isExpanded}
            onExpand={() => setExpanded(!isExpanded)}
          />
          {isExpanded && <WalkTools bloc={bloc} services={services} />}
        </>
      )}
    </div>
  );
}

function WalkTools({ bloc, services }: { bloc: JourneyBloc; services: WalkingServices }) {
  const { pages } = useUi();
  const { provider, data } = services;
  const favorites = useFavorites(data) ?? [];
  const moves = useCallback((listener: () => void) => provider.onLocation(listener), [provider]);
  return (
    <div className={styles["tools"]}>
      <ToolTile
        icon="route"
        label="全览"
        spokenLabel="全览路线"
        onPress={() => void pages.open(journeyOverviewRoute, { bloc })}
      />
      <WayTiles services={services} onMove={moves} data={data} favorites={favorites} />
    </div>
  );
}

/** While somebody walks, a shake asks about the way. */
function useShake(shortcuts: ShortcutRegistry, answers: WalkAnswers) {
  useEffect(() => {
    const handle = shortcuts.pushShortcutHandler(answers.answerShake, "shake");
    print("WalkingSegmentView: 注册 shake 接管");
    return () => {
      handle.release();
      print("WalkingSegmentView: 释放 shake 接管");
    };
  }, [shortcuts, answers]);
}
