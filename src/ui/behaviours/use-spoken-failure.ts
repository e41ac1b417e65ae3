import { useEffect, useRef } from "react";
import { useUi } from "../pages/page-context.ts";
import { useIsShown } from "./use-shown.ts";

/** Says a failure once that a screen reader reads by itself, because it has the focus or is an alert, to those who have none. */
export function useSpokenFailure(text: string | undefined) {
  const { announcer, platform } = useUi();
  const isShown = useIsShown();
  const told = useRef<string>(undefined);
  useEffect(() => {
    if (!isShown || told.current === text) return;
    told.current = text;
    if (text !== undefined && !platform.screenReader.isOn) announcer.announce(text);
  }, [announcer, platform, text, isShown]);
}
