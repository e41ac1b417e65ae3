import { pageRoute } from "../../core/page-route.ts";

/** Which version this is, and whose. */
export const aboutRoute = pageRoute("/about");
