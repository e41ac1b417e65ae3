import type { PageOpener } from "../../core/page-route.ts";
import { routeConfirmRoute, type WayWish } from "./route-confirm-route.ts";

/** Everything that leads to a way goes through here. */
export const leadToPlace = (pages: PageOpener, wish: WayWish) => pages.open(routeConfirmRoute, wish);
