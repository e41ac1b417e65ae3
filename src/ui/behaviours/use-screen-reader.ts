import { useSyncExternalStore } from "react";
import { useUi } from "../pages/page-context.ts";

/** Whether somebody moves through the app with a screen reader. Draws the component anew when that changes. */
export function useScreenReader() {
  const { screenReader } = useUi().platform;
  return useSyncExternalStore(
    (listener) => screenReader.onChange(listener),
    () => screenReader.isOn,
  );
}
