import { pageRoute } from "../../core/page-route.ts";

/** Says that something could not be done; without a text, that the network is to blame. It ends when the user has gone on. */
export const networkErrorRoute = pageRoute<string | undefined>("/network-error");
