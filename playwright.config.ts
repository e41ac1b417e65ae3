import { availableParallelism } from "node:os";
import { defineConfig } from "@playwright/test";
import { testFlags } from "./e2e/chromium-flags.ts";
import { findChromium } from "./scripts/set-up.mjs";

/** `npm test` has measured how many there really are to work with. */
const cores = Number(process.env["TEST_CORES"] ?? availableParallelism());
const port = process.env["PORT"] ?? "4199";

export default defineConfig({
  testDir: "e2e",
  outputDir: "test-results/flows",
  fullyParallel: true,
  forbidOnly: Boolean(process.env["CI"]),
  // A flow needs a whole core, and the tests beside the code run at the same time.
  workers: Math.round(cores * 0.6),
  // What a flow waits for comes late on a busy machine; only what never comes uses these up.
  timeout: 600_000,
  expect: { timeout: 120_000 },
  reporter: [["list"], ["json"]],
  use: {
    baseURL: `http://localhost:${port}`,
    viewport: { width: 430, height: 932 },
    locale: "zh-CN",
    launchOptions: { executablePath: findChromium(), args: testFlags },
  },
  webServer: {
    command: "node --import tsx cloud/server.ts",
    env: { PORT: port },
    url: `http://localhost:${port}/api/v1/health/check`,
  },
});
