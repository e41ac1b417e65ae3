import { useEffect, useState } from "react";
import { useIsShown } from "../../../ui/behaviours/use-shown.ts";
import { useUi } from "../../../ui/pages/page-context.ts";

/** By then a screen reader has said where it has landed. */
const landing = 800;

/** Says once what stands on the page, and again what has taken its place. */
export function useTold(text: string) {
  const { announcer } = useUi();
  const isShown = useIsShown();
  const [told, setTold] = useState<string>();
  useEffect(() => {
    if (!isShown || text === told) return;
    const timer = setTimeout(() => {
      setTold(text);
      announcer.announce(text);
    }, landing);
    return () => clearTimeout(timer);
  }, [announcer, isShown, text, told]);
}
