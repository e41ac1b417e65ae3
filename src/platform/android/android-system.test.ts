import { expect, test } from "vitest";
import { AndroidSystem } from "./android-system.ts";
import { Host } from "./host.ts";

test("back is the page's as long as somebody listens there, and leaves the app from then on", async () => {
  const { port1, port2 } = new MessageChannel();
  const calls: string[] = [];
  port2.onmessage = ({ data }) => calls.push((JSON.parse(data as string) as { method: string }).method);
  const pressBack = () => port2.postMessage(JSON.stringify({ channel: "host/system_events", event: { back: true } }));
  const system = new AndroidSystem(new Host(port1), 1);
  let heard = 0;
  const leave = system.onBack(() => heard++);
  pressBack();
  await expect.poll(() => heard).toBe(1);
  leave();
  pressBack();
  await expect.poll(() => calls).toEqual(["listen", "exit"]);
  expect(heard).toBe(1);
});
