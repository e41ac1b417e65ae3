import { spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync } from "node:fs";
import { loadavg } from "node:os";
import { createInterface } from "node:readline";
import { chromium } from "playwright";
import { createServer } from "vite";
import { chromiumFlags } from "../../e2e/chromium-flags.ts";
import { findChromium, root } from "../set-up.mjs";
import type { Bench, Measurement } from "./measurement.ts";
import { pictureButton } from "./photo.ts";

const all = readdirSync(new URL("measurements", import.meta.url)).map((file) => file.replace(/\.ts$/, ""));
const chosen = process.argv.slice(2);
const unknown = chosen.filter((name) => !all.includes(name));
if (unknown.length > 0) {
  console.error(`There is no measurement ${unknown.join(", ")}. These are: ${all.join(", ")}`);
  process.exit(1);
}

/** Ends what was started, the last first. */
const endings: (() => unknown)[] = [];
async function endSince(count: number) {
  while (endings.length > count) await endings.pop()!();
}

async function startServer() {
  const server = spawn(process.execPath, ["--import", "tsx", "cloud/server.ts"], {
    cwd: root,
    env: { PORT: "0", ...process.env },
    stdio: ["ignore", "pipe", "inherit"],
  });
  endings.push(() => server.kill());
  const lines = createInterface(server.stdout);
  const [address] = (await once(lines, "line")) as [string];
  return address.replace(/\/$/, "");
}

function createBench(address: string): Bench {
  const openPage: Bench["openPage"] = async (options) => {
    const browser = await chromium.launch({ executablePath: findChromium(), args: chromiumFlags });
    endings.push(() => browser.close());
    const viewport = { width: 430, height: 932 };
    const page = await browser.newPage({ viewport, locale: "zh-CN", baseURL: address, ...options });
    // tsx wraps the functions that a measurement hands to the page.
    await page.addInitScript("globalThis.__name = (made) => made");
    return page;
  };
  return {
    openPage,
    async openApp() {
      const page = await openPage();
      await page.goto("/?phone=simulated&user=ming");
      await pictureButton(page).waitFor();
      return page;
    },
    async openModulePage() {
      const server = await createServer({ root, logLevel: "error", server: { port: 0 } });
      endings.push(() => server.close());
      await server.listen();
      const page = await openPage();
      const blank = `${server.resolvedUrls!.local[0]}blank`;
      await page.route(blank, (route) => route.fulfill({ contentType: "text/html", body: "<!doctype html>" }));
      await page.goto(blank);
      return page;
    },
  };
}

const bench = createBench(await startServer());
try {
  for (const name of chosen.length > 0 ? chosen : all) {
    const { default: measure } = (await import(`./measurements/${name}.ts`)) as { default: Measurement };
    const before = endings.length;
    const figures = await measure(bench).catch((error: unknown) => {
      console.error(`${name} failed: ${String(error)}`);
      process.exitCode = 1;
      return [];
    });
    await endSince(before);
    for (const [what, value, unit] of figures) {
      const shown = value < 10 ? value.toFixed(1) : Math.round(value).toLocaleString("en");
      console.log(`${name.padEnd(14)} ${what.padEnd(62)} ${shown.padStart(8)} ${unit}`);
    }
  }
  const [load] = loadavg();
  console.log(`The machine's load is ${load!.toFixed(1)}: times are longer when others use it.`);
} finally {
  await endSince(0);
}
