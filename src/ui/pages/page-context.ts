import { createContext, useContext } from "react";
import type { Announcer } from "../../core/announcer.ts";
import type { Shown } from "../../core/shown.ts";
import type { Platform } from "../../platform/platform.ts";
import type { PageStack, StackEntry } from "./page-stack.ts";

/** What every screen may use without asking for it. */
export type UiServices = {
  readonly pages: PageStack;
  readonly announcer: Announcer;
  /** Whether the app is in front, whatever page is on top. */
  readonly app: Shown;
  readonly platform: Platform;
};

const UiServicesContext = createContext<UiServices | undefined>(undefined);
export const UiServicesProvider = UiServicesContext.Provider;

export function useUi(): UiServices {
  const services = useContext(UiServicesContext);
  if (!services) throw new Error("This component needs the app's UI services around it");
  return services;
}

const PageContext = createContext<StackEntry | undefined>(undefined);
export const PageProvider = PageContext.Provider;

/** The page that a component stands on. */
export function usePage(): StackEntry {
  const page = useContext(PageContext);
  if (!page) throw new Error("This component needs a page around it");
  return page;
}

/** What a page or a dialog was opened with, and its way to close itself. */
export type PageProps<Args = undefined, Result = void> = { args: Args; close: (result?: Result) => void };
