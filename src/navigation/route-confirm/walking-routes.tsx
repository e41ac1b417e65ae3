import { formatDurationText, formatRouteDistance } from "../../positioning/spoken-measures.ts";
import type { RouteInfo } from "../../positioning/map-sdk/route-info.ts";
import { RouteCard } from "./route-card.tsx";
import styles from "./route-confirm-page.module.css";
import { walkingFeatureTexts, walkingRouteLabel } from "../routes/route-texts.ts";

type WalkingRoutesProps = { routes: readonly RouteInfo[]; selectedIndex: number; onSelect: (index: number) => void };

export const WalkingRoutes = ({ routes, selectedIndex, onSelect }: WalkingRoutesProps) => (
  <ul className={styles["list"]}>
    {routes.map((route, i) => (
      <li key={route.routeIndex}>
        <RouteCard
          label={walkingRouteLabel(route, i + 1)}
          isSelected={i === selectedIndex}
          onSelect={() => onSelect(i)}
        >
          <span>路线{i + 1}</span>
          <strong>
            {formatRouteDistance(route.distance)}&ensp;{formatDurationText(route.duration)}
          </strong>
          <span className={styles["chips"]}>
            {walkingFeatureTexts(route).map((feature) => (
              <span key={feature}>{feature}</span>
            ))}
          </span>
        </RouteCard>
      </li>
    ))}
  </ul>
);
