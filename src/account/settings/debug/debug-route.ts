import { pageRoute } from "../../../core/page-route.ts";

export const debugRoute = pageRoute("/debug");
