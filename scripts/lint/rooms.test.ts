import { expect, test } from "vitest";
import { root } from "../set-up.mjs";
import rooms from "./rooms.mjs";

test.each([
  ["src/clock/clock.ts", "../chat/open-chat.tsx", false],
  ["src/clock/clock.ts", "../chat/preview/image-preview-route.ts", true],
  ["src/clock/clock.ts", "../ui/pages/page-stack.ts", true],
  ["src/clock/clock.ts", "../app/feature-list.ts", false],
  ["src/clock/clock.ts", "./test-clock.ts", false],
  ["src/clock/clock.test.ts", "./test-clock.ts", true],
  ["src/core/clock.ts", "../clock/clock-route.ts", false],
  ["src/core/clock.ts", "../../cloud/server.ts", false],
  ["src/platform/browser/clock.ts", "../simulated/simulated-phone.ts", false],
])("%s imports %s: %s", (file, imported, isAllowed) => {
  const faults: string[] = [];
  const report = ({ message }: { message: string }) => void faults.push(message);
  rooms.rules.order.create({ filename: `${root}${file}`, report }).ImportDeclaration({ source: { value: imported } });
  expect(faults).toHaveLength(isAllowed ? 0 : 1);
});
