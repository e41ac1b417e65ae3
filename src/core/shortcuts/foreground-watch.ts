import type { AppEventBusService } from "../events/app-event-bus-service.ts";
import { print } from "../print.ts";
import { printed } from "../printed-form.ts";

/** Tells a service when the app comes to the foreground and when it leaves it. Without the events the service works on. */
export function watchForeground(
  bus: AppEventBusService,
  name: string,
  changed: (isInForeground: boolean) => void | Promise<void>,
) {
  try {
    bus.registerTechEventListener(["app_lifecycle_resumed", "app_lifecycle_paused", "app_lifecycle_detached"], {
      name,
      handle: (event) => changed(event.name === "app_lifecycle_resumed"),
    });
    print(() => `${name}: 已注册生命周期事件监听`);
  } catch (error) {
    print(() => `${name}: 注册生命周期事件监听失败: ${printed(error)}`);
  }
}
