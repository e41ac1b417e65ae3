/** Over when the page may speak: until somebody has touched it, a browser keeps it silent. */
export function firstTouch() {
  return new Promise<void>((resolve) => {
    if (navigator.userActivation.hasBeenActive) return resolve();
    for (const touch of ["pointerup", "keydown"])
      addEventListener(touch, () => resolve(), { capture: true, once: true });
  });
}
