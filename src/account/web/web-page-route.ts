import { pageRoute } from "../../core/page-route.ts";

export type WebPage = { readonly url: string; readonly title: string };

/** One page of the web inside the app, such as an agreement. */
export const webPageRoute = pageRoute<WebPage>("/web-page");
