import { useEffect, useState, type ReactNode, type RefObject } from "react";
import { requestAccessibilityFocus } from "../behaviours/use-accessibility-focus.ts";

/** By then a sheet has come to rest. */
const delay = 400;

type DelayedFocusWrapperProps = {
  children: ReactNode;
  /** Where the reader begins. */ focus: RefObject<HTMLElement | null>;
};

/** Keeps its content from the screen reader until it stands, and then brings the reader to one element in it. */
export function DelayedFocusWrapper({ children, focus }: DelayedFocusWrapperProps) {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setReady(true), delay);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    if (!isReady) return;
    const frame = requestAnimationFrame(() => requestAccessibilityFocus(focus.current));
    return () => cancelAnimationFrame(frame);
  }, [isReady, focus]);
  return <div aria-hidden={!isReady}>{children}</div>;
}
