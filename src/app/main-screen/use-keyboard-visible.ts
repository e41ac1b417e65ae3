import { useEffect, useState } from "react";
import type { AppEventBusService } from "../../core/events/app-event-bus-service.ts";
import { print } from "../../core/print.ts";

export function useKeyboardVisible(events: AppEventBusService) {
  const [isVisible, setVisible] = useState(false);
  useEffect(
    () =>
      events.eventsOfType("technical", ({ name, data }) => {
        if (name !== "keyboard_visibility_changed") return;
        const next = data["is_visible"] === true;
        print(() => `MainScreen: 键盘可见性变化: ${next}`);
        setVisible(next);
      }),
    [events],
  );
  return isVisible;
}
