import { pageRoute } from "../../core/page-route.ts";

/** The places that the user keeps. */
export const favoritesRoute = pageRoute("/favorites");
