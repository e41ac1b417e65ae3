import type { MethodChannels } from "../channels.ts";

/** Small favours of the screen reader. What only an Android host can do is answered, too, and does nothing here. */
export function provideAccessibility(channels: MethodChannels) {
  const region = document.createElement("div");
  region.setAttribute("role", "status");
  region.dataset["liveAnnouncer"] = "true"; // an open dialog leaves it in reach
  region.style.cssText = "position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%)";
  const silence = () => region.replaceChildren();
  channels.provide("accessibility_service", {
    announceScreenChange: ({ text }: { text: string }) => {
      if (!region.isConnected) document.body.append(region);
      const line = document.createElement("div");
      line.textContent = text;
      region.replaceChildren(line);
    },
    stopVoiceOver: silence,
    silenceAndClearFocus: silence,
    cleanupUnlabeledElements: () => {},
    resetVoiceOverFocus: () => {},
    focusTopElement: () => {},
  });
}
