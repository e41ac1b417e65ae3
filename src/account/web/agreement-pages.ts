import { settings } from "../../core/settings.ts";
import { translateKey, type TextKey } from "../../core/language/translations.ts";
import type { WebPage } from "./web-page-route.ts";

/** What every user agrees to, to be read on the maker's web host. */
export const agreementPages: readonly [WebPage, WebPage] = [agreementPage(1, "A00106"), agreementPage(2, "A00107")];

function agreementPage(number: number, titleKey: TextKey): WebPage {
  return {
    get url() {
      return `${settings.webBaseUrl}/kestrova/agreement/${number}`;
    },
    get title() {
      return translateKey(titleKey);
    },
  };
}
