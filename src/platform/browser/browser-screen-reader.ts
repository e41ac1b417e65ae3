import type { ScreenReader } from "../phone/screen-reader.ts";

const key = "screenReader";

/**
 * A page can't find out whether a screen reader is on. Who opens this app most likely uses one, and would hear everything
 * twice if the app took it for off. "?screenReader=off" in the address says otherwise, and is remembered.
 */
export function browserScreenReader(address = new URLSearchParams(location.search)): ScreenReader {
  const wanted = address.get(key);
  if (wanted) localStorage.setItem(key, wanted);
  return { isOn: localStorage.getItem(key) !== "off", onChange: () => () => {} };
}
