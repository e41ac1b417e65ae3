import { pageRoute } from "../../core/page-route.ts";

export type HelpArticle = { readonly title: string; readonly content: string };

export const helpArticleRoute = pageRoute<HelpArticle>("/help-article");
