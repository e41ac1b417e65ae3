import { expect, test } from "vitest";
import { BrowserSystem } from "./browser-system.ts";

test("the app learns how much the keyboard covers", () => {
  const { virtualKeyboard } = navigator as unknown as { virtualKeyboard: EventTarget };
  const system = new BrowserSystem();
  const heard: number[] = [];
  const stop = system.onWindowChange(() => heard.push(system.window.bottomInset / devicePixelRatio));
  for (const height of [300, 0]) {
    Object.defineProperty(virtualKeyboard, "boundingRect", { value: { height }, configurable: true });
    virtualKeyboard.dispatchEvent(new Event("geometrychange"));
  }
  stop();
  expect(heard).toEqual([300, 0]);
});
