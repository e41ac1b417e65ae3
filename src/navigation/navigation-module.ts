import type { FeatureModule } from "../ui/modules/feature-module.ts";

const journeyTypes = ["walking", "transit", "driving"];

export const navigationModule: FeatureModule = {
  name: "navigation",
  tab: "navigation",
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
