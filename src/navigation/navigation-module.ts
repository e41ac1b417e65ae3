import type { FeatureModule } from "../ui/modules/feature-module.ts";
import { journeyOverviewRoute } from "./journey/overview/journey-overview-route.ts";
import { favoritesRoute } from "./favorites/favorites-route.ts";
import { placeMapRoute, placeRoute } from "./place/place-route.ts";
import { lineStopsRoute, routeDetailRoute, routePreviewRoute, segmentMapRoute } from "./preview/preview-route.ts";
import { endpointSearchRoute, routeConfirmRoute } from "./page-routes/route-confirm-route.ts";
import { searchRoute } from "./page-routes/search-route.ts";
import { navigationSettingRoute, navigationSettingsRoute } from "./settings/settings-route.ts";

const journeyTypes = ["walking", "transit", "driving"];

export const navigationModule: FeatureModule = {
  name: "navigation",
  tab: "navigation",
  // A place of which the user wants to be told.
  wakeKey: "proximity_alert",
  routes: [
    searchRoute,
    placeRoute,
    placeMapRoute,
    routeConfirmRoute,
    endpointSearchRoute,
    routePreviewRoute,
    routeDetailRoute,
    lineStopsRoute,
    segmentMapRoute,
    journeyOverviewRoute,
    favoritesRoute,
    navigationSettingsRoute,
    navigationSettingRoute,
  ],
  destinations: [
    {
      path: "navigation",
      intentAlias: "open_navigation",
      actions: {
        calculate_routes: {
          params: {
            origin: { required: false },
            destination: { required: true },
            journey_type: { required: false, check: (type) => journeyTypes.includes(type) },
          },
        },
        search_nearby: { params: { query: { required: true } } },
        get_current_location: { params: {} },
      },
      label: "导航",
      shakeAction: "openNavigation",
    },
  ],
  load: () => import("./open-navigation.tsx"),
};
