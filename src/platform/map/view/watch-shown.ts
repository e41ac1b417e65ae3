/** Tells whether an element can be seen: not when it is hidden, out of sight, on a covered page or in the background. */
export function watchShown(element: HTMLElement, tell: (isShown: boolean) => void) {
  let isInSight = false;
  let last = false;
  const look = () => {
    const isShown = isInSight && document.visibilityState === "visible" && !element.closest("[inert]");
    if (isShown === last) return;
    last = isShown;
    tell(isShown);
  };
  const sight = new IntersectionObserver((entries) => {
    isInSight = entries.at(-1)!.isIntersecting;
    look();
  });
  sight.observe(element);
  const covers = new MutationObserver(look);
  covers.observe(document.documentElement, { subtree: true, attributeFilter: ["inert"] });
  document.addEventListener("visibilitychange", look);
  return () => {
    sight.disconnect();
    covers.disconnect();
    document.removeEventListener("visibilitychange", look);
  };
}
