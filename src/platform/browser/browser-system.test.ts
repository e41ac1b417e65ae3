import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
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

test("each page has a way back that was made in a press, also after one that stayed", async () => {
  const system = new BrowserSystem();
  let presses = 0;
  system.onBack(() => presses++);
  // Not the history's length: that grows to 50 and no further, and other tests have used the same tab.
  const entry = () => (history.state as { entry: number }).entry;
  system.setWayBack(1);
  await userEvent.click(document.body);
  expect(entry()).toBe(3);
  for (let back = 1; back <= 3; back++) {
    history.back();
    await expect.poll(() => presses).toBe(back);
  }
  system.setWayBack(0);
  await userEvent.click(document.body);
  expect(entry()).toBe(2);
  // The browser's way forward is no way back.
  history.back();
  await expect.poll(() => presses).toBe(4);
  history.forward();
  await expect.poll(entry).toBe(2);
  expect(presses).toBe(4);
});
