import { useEffect, useState } from "react";

const quietFrames = 15;
const longestWait = 800;

/** What the on-screen keyboard takes of the page's height. */
const keyboardHeight = () =>
  visualViewport ? document.documentElement.clientHeight - visualViewport.height * visualViewport.scale : 0;

/**
 * True once the on-screen keyboard is away and the page has settled, and from then on. What is heavy to build waits for it:
 * else the page jumps.
 */
export function useQuietScreen() {
  const [isQuiet, setIsQuiet] = useState(false);
  useEffect(() => {
    if (isQuiet) return;
    let frame = 0;
    const wait = () => {
      if (frame || keyboardHeight() > 1) return;
      const deadline = performance.now() + longestWait;
      let quiet = 0;
      const check = () => {
        quiet = keyboardHeight() > 1 ? 0 : quiet + 1;
        if (quiet >= quietFrames || performance.now() > deadline) setIsQuiet(true);
        else frame = requestAnimationFrame(check);
      };
      frame = requestAnimationFrame(check);
    };
    wait();
    visualViewport?.addEventListener("resize", wait);
    return () => {
      cancelAnimationFrame(frame);
      visualViewport?.removeEventListener("resize", wait);
    };
  }, [isQuiet]);
  return isQuiet;
}
