import { print } from "../core/print.ts";
import type { Platform } from "../platform/platform.ts";
import type { StackEntry, StackObserver } from "../ui/pages/page-stack.ts";

/** Tells the performance reports which page is shown. */
export function pageTracking({ monitorKit }: Platform): StackObserver {
  const shown = ({ name }: StackEntry) => monitorKit.pageShown(name);
  return {
    didPush: shown,
    didPop: (_, next) => shown(next),
    didRemove: () => {},
  };
}

const logged = (change: string) => (entry: StackEntry) => print(() => `RouteEventManager: ${change} - ${entry.name}`);

export const pageLog: StackObserver = {
  didPush: logged("didPush"),
  didPop: logged("didPop"),
  didRemove: logged("didRemove"),
};
