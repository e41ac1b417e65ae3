import { pageRoute } from "../../core/page-route.ts";

/** Only in a build for a developer's desk. */
export const serviceAddressRoute = pageRoute("/service-address");
