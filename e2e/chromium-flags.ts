/** Keeps a test browser from calling anybody, and lets it speak, play and record by itself. */
export const chromiumFlags = [
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--no-first-run",
  "--use-fake-device-for-media-stream",
  "--use-fake-ui-for-media-stream",
  "--autoplay-policy=no-user-gesture-required",
];

/**
 * For tests, which use each engine for seconds in a browser that remembers nothing: compiling its code a second time, for
 * speed, would take more time and far more memory than it saves. Measurements do without this.
 */
export const testFlags = [...chromiumFlags, "--js-flags=--wasm-tiering-budget=200000000"];
