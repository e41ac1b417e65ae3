import { createContext, useContext, useEffect, useEffectEvent, useRef, useSyncExternalStore } from "react";
import { alwaysShown, type Shown } from "../../core/shown.ts";

const ShownContext = createContext<Shown>(alwaysShown);
/** Stands around each page and each tab. */
export const ShownProvider = ShownContext.Provider;

/** The signal itself, for state holders and services: is what stands here before the user? */
export const useShown = () => useContext(ShownContext);

/** Draws the component anew when it is shown or hidden. */
export function useIsShown() {
  const shown = useShown();
  return useSyncExternalStore(shown.onChange, () => shown.isShown);
}

/** Hears each change, and first that it is shown, if it is. */
export function useShownChange(hear: (isShown: boolean) => void) {
  const shown = useShown();
  const tell = useEffectEvent(hear);
  const told = useRef(false);
  useEffect(() => {
    let isHere = true;
    const follow = () => {
      if (!isHere || shown.isShown === told.current) return;
      told.current = shown.isShown;
      tell(told.current);
    };
    const leave = shown.onChange(follow);
    // Strict mode comes twice: only who stays hears of it.
    queueMicrotask(follow);
    return () => {
      isHere = false;
      leave();
    };
  }, [shown]);
}
