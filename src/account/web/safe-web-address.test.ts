import { expect, test } from "vitest";
import { settings } from "../../core/settings.ts";
import { safeWebAddress } from "./safe-web-address.ts";

test.each([
  ["https://example.com/a?b=c", true],
  [`${settings.webBaseUrl}/kestrova/agreement/1`, true],
  ["http://example.com/", false],
  ["javascript:alert(1)", false],
  [" JavaScript:alert(1)", false],
  ["data:text/html,<script>alert(1)</script>", false],
  [`blob:${settings.webBaseUrl}/1`, false],
  ["kestrova/agreement/1", false],
  ["market://details?id=a", false],
])("%s may be opened: %s", (address, isSafe) => {
  expect(safeWebAddress(address) !== undefined).toBe(isSafe);
});

test("a caller may allow another scheme, such as that of the app markets", () => {
  expect(safeWebAddress("market://details?id=a", ["market"])).toBe("market://details?id=a");
  expect(safeWebAddress("javascript:alert(1)", ["market"])).toBeUndefined();
});
