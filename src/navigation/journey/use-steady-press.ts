import { useState } from "react";

/** In milliseconds. */
const settling = 600;

/**
 * For a button that leads on to the next leg. A second tap, or one that was meant for what stood there before, isn't meant for
 * a button that has just come into its place.
 */
export function useSteadyPress(act: () => void) {
  const [since] = useState(() => performance.now());
  return () => {
    if (performance.now() - since > settling) act();
  };
}
