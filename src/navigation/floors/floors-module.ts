import type { FeatureModule } from "../../ui/modules/feature-module.ts";
import { addElevatorRoute, editElevatorRoute, elevatorRideRoute } from "./floor-routes.ts";

/** Its first page has no tab of its own: the recognition tab shows it among its modes. */
export const floorsModule: FeatureModule = {
  name: "floors",
  routes: [elevatorRideRoute, addElevatorRoute, editElevatorRoute],
  load: () => import("./open-floors.tsx"),
};
