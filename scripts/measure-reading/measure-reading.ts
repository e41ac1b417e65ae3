// Prints how fast and how well the built text engine reads, and what it reads where there is no print.
//   npx tsx scripts/measure-reading/measure-reading.ts [--looks=100] [--sheets=60] [--seed=0] [--threads] [--photos=FOLDER]
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { chromium } from "playwright";
import { build, preview } from "vite";
import { chromiumFlags } from "../../e2e/chromium-flags.ts";
import { leaflet, type View } from "../../src/vision/text/test-pictures.ts";
import { findChromium } from "../set-up.mjs";
import type { Reading } from "./page.ts";

const { values } = parseArgs({
  options: {
    looks: { type: "string", default: "100" },
    sheets: { type: "string", default: "60" },
    seed: { type: "string", default: "0" },
    threads: { type: "boolean", default: false },
    photos: { type: "string" },
  },
});
const isolation = { "Cross-Origin-Opener-Policy": "same-origin", "Cross-Origin-Embedder-Policy": "require-corp" };
const page = "scripts/measure-reading/index.html";

/** What stands in the simulated camera's films. */
const print = {
  page:
    "停水通知尊敬的各位住户：因供水管道检修，本小区将于六月十八日上午九点到下午三点停水。请提前储备生活用水，" +
    "并关好家中的水龙头。恢复供水以后，请先放水几分钟，等水变清再使用。如有疑问，请致电物业服务中心，" +
    "电话021-5555-0188。给您带来不便，敬请谅解。阳光花园物业",
  card: "阳光图书馆借书证姓名李小明编号203844719026有效期至2031年12月",
  leaflet: leaflet.join(""),
};

const outDir = `.cache/reading-${process.pid}`;
await build({
  logLevel: "warn",
  publicDir: false,
  build: { outDir, emptyOutDir: true, rolldownOptions: { input: page } },
});
const port = Number(process.env["PORT"] ?? 4320);
const server = await preview({
  build: { outDir },
  preview: { port, strictPort: true, headers: values.threads ? isolation : {} },
});
const browser = await chromium.launch({ executablePath: findChromium(), args: chromiumFlags });
try {
  await measure();
} finally {
  await browser.close();
  await server.close();
  rmSync(outDir, { recursive: true });
}

async function measure() {
  const tab = await browser.newPage();
  let bytes = 0;
  tab.context().on("requestfinished", async (request) => {
    const { responseBodySize } = await request.sizes();
    bytes += responseBodySize;
  });
  await tab.goto(`http://localhost:${port}/${page}`);
  const call = <Name extends keyof Reading>(name: Name, ...parameters: Parameters<Reading[Name]>) =>
    tab.evaluate(
      ([key, rest]) => (globalThis as unknown as { reading: Record<string, Function> }).reading[key]!(...rest),
      [name, parameters] as const,
    ) as ReturnType<Reading[Name]>;

  const processes = await browser.newBrowserCDPSession();
  /** Of the tab with its workers: seconds of computing so far, and megabytes. */
  const usage = async () => {
    const { processInfo } = await processes.send("SystemInfo.getProcessInfo");
    const tabs = processInfo.filter(({ type }) => type === "renderer");
    const status = tabs.map(({ id }) => readFileSync(`/proc/${id}/status`, "utf8"));
    const kilobytes = status.map((text) => Number(/VmRSS:\s+(\d+)/.exec(text)?.[1]));
    return {
      seconds: Math.max(...tabs.map(({ cpuTime }) => cpuTime)),
      megabytes: Math.round(Math.max(...kilobytes) / 1000),
    };
  };

  const empty = await usage();
  const { answer, milliseconds } = await call("load");
  const loaded = await usage();
  console.log(`engine loaded: ${answer}, ${milliseconds} ms, ${(bytes / 1e6).toFixed(1)} MB sent`);
  console.log(`memory of the tab: ${empty.megabytes} MB before, ${loaded.megabytes} MB loaded`);

  const turns = [0, 90, 180, 270, 15, -15];
  const views: View[] = [...turns.map((turn) => ({ turn, zoom: turn % 90 === 0 ? 1 : 0.8 })), { light: 0.5 }];
  for (const name of ["page", "card", "leaflet"] as const) {
    for (const view of views) {
      const before = await usage();
      const read = name === "leaflet" ? await call("leaflet", view) : await call("film", name, view, 10);
      const computed = Math.round(((await usage()).seconds - before.seconds) * 1000);
      const wrong = editDistance(withoutBlanks(read.text), withoutBlanks(print[name]));
      console.log(`${name} ${JSON.stringify(view)}: ${read.milliseconds} ms, ${computed} ms computed, ${wrong} wrong`);
      if (wrong > 0) console.log(`  ${read.text}`);
    }
  }
  console.log(`memory after these readings: ${(await usage()).megabytes} MB`);

  const seed = Number(values.seed);
  await countNumbers(seed, Number(values.sheets));
  const looks = Number(values.looks);
  const photos = values.photos ? readdirSync(values.photos).filter((name) => /\.jpe?g$/i.test(name)) : [];
  let falseWords = 0;
  for (let look = 0; look < looks; look++) {
    const view = randomView(seed + look);
    const photo = look % 2 === 1 ? photos[(look >> 1) % photos.length] : undefined;
    const film = look % 4 < 2 ? "room" : "crossing";
    const read = photo
      ? await call("photo", readFileSync(join(values.photos!, photo), "base64"), view)
      : await call("film", film, view, look);
    if (read.text === "") continue;
    falseWords++;
    console.log(`no print, but "${read.text}" in ${photo ?? film} ${JSON.stringify(view)}`);
  }
  console.log(`${falseWords} of ${looks} looks without print brought a word`);
  console.log(`memory at the end: ${(await usage()).megabytes} MB`);

  async function countNumbers(first: number, sheets: number) {
    let [all, missing, wrong] = [0, 0, 0];
    for (let sheet = first; sheet < first + sheets; sheet++) {
      const read = await call("numbers", sheet);
      all += read.count;
      missing += read.missing.length;
      wrong += read.wrong.length;
      if (read.wrong.length === 0) continue;
      console.log(`sheet ${sheet} says ${read.wrong.join(" and ")}, where ${read.missing.join(" and ")} stands:`);
      console.log(`  ${read.spoken}`);
    }
    console.log(
      `of ${all} numbers on ${sheets} worn sheets ${wrong} were said wrongly and ${missing - wrong} not at all`,
    );
  }
}

function withoutBlanks(text: string) {
  return text.replace(/\s/g, "");
}

function editDistance(a: string, b: string) {
  let above = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let row = 0; row < a.length; row++) {
    const line = [row + 1];
    for (let column = 1; column <= b.length; column++) {
      const change = a[row] === b[column - 1] ? 0 : 1;
      line.push(Math.min(above[column]! + 1, line[column - 1]! + 1, above[column - 1]! + change));
    }
    above = line;
  }
  return above.at(-1)!;
}

/** The same ones each time. */
function randomView(look: number): View {
  const random = (place: number) => Math.abs(Math.sin((look + 1) * 12.9898 + place * 78.233) * 43758.5453) % 1;
  return {
    turn: [0, 0, 90, 180, 270][Math.floor(random(0) * 5)]! + (random(1) - 0.5) * 40,
    zoom: 0.6 * 8 ** random(2),
    shift: { x: (random(3) - 0.5) * 0.8, y: (random(4) - 0.5) * 0.8 },
    light: 0.4 + random(5),
    blur: random(6) < 0.6 ? 0 : random(6) * 5,
  };
}
