import { useEffect, useEffectEvent } from "react";
import { print } from "../../core/print.ts";
import { usePage, useUi } from "../pages/page-context.ts";
import type { RouteAware } from "../pages/route-event-manager.ts";

const lines: Record<keyof RouteAware, string> = {
  didPush: "页面进入",
  didPop: "页面退出",
  didPushNext: "页面被覆盖",
  didPopNext: "页面恢复显示",
};

/** Tells a screen that another page covers it and that it is shown again. Tabs learn it from the main screen instead. */
export function usePageVisibility(handlers: Partial<RouteAware> = {}) {
  const { routeEvents } = useUi();
  const { id, name } = usePage();
  const hear = useEffectEvent((notification: keyof RouteAware) => handlers[notification]?.());

  useEffect(() => {
    const tell = (notification: keyof RouteAware) => () => {
      print(() => `PageVisibilityMixin: ${notification} - ${lines[notification]}`);
      hear(notification);
    };
    const subscriber: RouteAware = {
      didPush: tell("didPush"),
      didPop: tell("didPop"),
      didPushNext: tell("didPushNext"),
      didPopNext: tell("didPopNext"),
    };
    routeEvents.subscribe(subscriber, id);
    print(() => `PageVisibilityMixin: 已订阅路由事件 - ${name}`);
    return () => {
      routeEvents.unsubscribe(subscriber);
      print("PageVisibilityMixin: 已取消订阅路由事件");
    };
  }, [routeEvents, id, name]);
}
