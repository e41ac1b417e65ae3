import { pageRoute } from "../../core/page-route.ts";

/** The way to the maker's customer service. */
export const feedbackRoute = pageRoute("/feedback");
