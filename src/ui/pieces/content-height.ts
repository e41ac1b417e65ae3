/** The height between a page's bars, as a CSS length; with `hasExtraBar` less the large bar at the bottom. */
export function computeContentHeight(hasExtraBar: boolean) {
  const bars = 24 + 76 + 56 + (hasExtraBar ? 368 : 0);
  return `calc(100dvh - env(safe-area-inset-top) - ${bars} * var(--h))`;
}
