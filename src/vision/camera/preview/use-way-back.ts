import { useEffect, useRef, type RefObject } from "react";
import { requestAccessibilityFocus } from "../../../ui/behaviours/use-accessibility-focus.ts";
import { usePage, useUi } from "../../../ui/pages/page-context.ts";

/** Whoever was at something that has gone, as the camera does with the app, goes on at the picture. */
export function useWayBack(picture: RefObject<HTMLElement | null>, hasPicture: boolean, hasPanel: boolean) {
  const isAtPicture = useLastFocus(picture);
  const { pages } = useUi();
  const { id } = usePage();
  const before = useRef({ hadPicture: false, hasPicture: false, hasPanel: false, wasCovered: false });
  useEffect(() => {
    const { current: last } = before;
    const isBack = hasPicture && !last.hasPicture && last.hadPicture;
    const isPanelGone = last.hasPanel && !hasPanel;
    const { activeElement } = document;
    const isNowhere = activeElement === document.body;
    // While the camera starts again, whoever comes back from another page has been put on the title.
    const isOnTitle = last.wasCovered && isAtPicture.current && activeElement?.tagName === "H1";
    if ((isBack && (isNowhere || isOnTitle)) || (isPanelGone && isNowhere)) requestAccessibilityFocus(picture.current);
    const wasCovered = !hasPicture && (last.hasPicture ? pages.topPage.id !== id : last.wasCovered);
    before.current = { hadPicture: last.hadPicture || hasPicture, hasPicture, hasPanel, wasCovered };
  }, [picture, hasPicture, hasPanel]);
}

/** Whether the picture had the focus when it was last there to have it. Pages over this one have a focus of their own. */
function useLastFocus(picture: RefObject<HTMLElement | null>) {
  const isAtPicture = useRef(false);
  const { pages } = useUi();
  const { id } = usePage();
  useEffect(() => {
    const follow = ({ target }: FocusEvent) => {
      if (picture.current && pages.topPage.id === id) isAtPicture.current = target === picture.current;
    };
    document.addEventListener("focusin", follow);
    return () => document.removeEventListener("focusin", follow);
  }, [picture, pages, id]);
  return isAtPicture;
}
