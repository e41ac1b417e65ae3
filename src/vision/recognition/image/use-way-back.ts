import { useEffect, useRef, type RefObject } from "react";
import { requestAccessibilityFocus } from "../../../ui/behaviours/use-accessibility-focus.ts";

/** Whoever was at something that has gone, as the camera does with the app, goes on at the picture. */
export function useWayBack(picture: RefObject<HTMLElement | null>, hasPicture: boolean, hasPanel = false) {
  const before = useRef({ hadPicture: false, hasPicture: false, hasPanel: false });
  useEffect(() => {
    const { current: last } = before;
    const isBack = hasPicture && !last.hasPicture && last.hadPicture;
    const isPanelGone = last.hasPanel && !hasPanel;
    if ((isBack || isPanelGone) && document.activeElement === document.body) requestAccessibilityFocus(picture.current);
    before.current = { hadPicture: last.hadPicture || hasPicture, hasPicture, hasPanel };
  }, [picture, hasPicture, hasPanel]);
}
