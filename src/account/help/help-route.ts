import { pageRoute } from "../../core/page-route.ts";

/** The questions that are asked most. */
export const helpRoute = pageRoute("/help");
