import { useEffect, useState } from "react";

/** In milliseconds. */
const settling = 600;

/**
 * For a button that leads on to the next leg. A second tap, or one that was meant for what stood there before, isn't meant for
 * a button that has just come into its place: it can't be pressed yet.
 */
export function useSettled() {
  const [isSettled, setSettled] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(true), settling);
    return () => clearTimeout(timer);
  }, []);
  return isSettled;
}
