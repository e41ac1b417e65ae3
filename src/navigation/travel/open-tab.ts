import { ShownPart, type Shown } from "../../core/shown.ts";
import type { PageStack } from "../../ui/pages/page-stack.ts";

/**
 * Whether the app is in front and the tab of this page chosen. It stays so while another page lies over the tab: the search,
 * a place and a route need the positions, too. Returns the signal and the way to end it.
 */
export function watchOpenTab(page: Shown, app: Shown, pages: PageStack): { tab: Shown; end: () => void } {
  const tab = new ShownPart(app);
  const follow = () => {
    if (page.isShown) tab.set(true);
    else if (app.isShown && pages.topPage === pages.entries[0]) tab.set(false);
  };
  const endings = [page.onChange(follow), pages.subscribe(follow), app.onChange(follow)];
  follow();
  return {
    tab,
    end: () => {
      for (const end of endings) end();
      tab.set(false);
    },
  };
}
