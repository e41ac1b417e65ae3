import { pageRoute } from "../../core/page-route.ts";

export const spokenNavigationRoute = pageRoute("/spokenNavigation");
