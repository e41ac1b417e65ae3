import { useEffect } from "react";
import type { Platform } from "../platform/platform.ts";
import { setTextScale } from "../ui/behaviours/use-large-text.ts";

/** Texts follow the person's own size, between one and three times the normal one. */
export function useTextScale({ system }: Platform) {
  useEffect(() => {
    const apply = () => setTextScale(Math.min(Math.max(system.textScale(), 1), 3));
    apply();
    return system.onTextScaleChange(apply);
  }, [system]);
}
