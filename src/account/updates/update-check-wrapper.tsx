import type { ReactNode } from "react";

/** Stands between the consent and the login, where a newer version will be offered. Nobody is asked so far. */
export function UpdateCheckWrapper({ children }: { children: ReactNode }) {
  return children;
}
