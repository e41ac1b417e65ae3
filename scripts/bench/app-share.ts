import { readFileSync } from "node:fs";
import { SourceMap, type SourceMapPayload } from "node:module";
import type { Page } from "playwright";
import { root } from "../set-up.mjs";

/** What a real phone does by itself. The other side of the map's channel is the app's. */
const phone = /\/src\/platform\/(simulated|map)\//;
const app = /\/src\/(?!platform\/)|\/walk-navi-controller\.ts/;
const atRest = new Set(["(root)", "(idle)", "(program)", "(garbage collector)"]);

/**
 * How much of the time that the page's scripts take is the app's, and not the simulated phone's: from 0 to 1. Packages and the
 * browser work for whoever calls them.
 */
export async function shareOfApp(page: Page, seconds: number) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Profiler.enable");
  await devTools.send("Profiler.start");
  await page.waitForTimeout(seconds * 1000);
  const { profile } = await devTools.send("Profiler.stop");
  const { nodes, samples = [], timeDeltas = [] } = profile;
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const sourceOf = readSources();
  const apps = new Map<number, boolean>();
  const mark = (id: number, isCallerApps: boolean) => {
    const { callFrame, children = [] } = byId.get(id)!;
    const source = sourceOf(callFrame);
    const isApps = app.test(source) || (isCallerApps && !phone.test(source));
    apps.set(id, isApps);
    for (const child of children) mark(child, isApps);
  };
  mark(nodes[0]!.id, true);
  const time = { all: 0, app: 0 };
  samples.forEach((id, i) => {
    if (atRest.has(byId.get(id)!.callFrame.functionName)) return;
    time.all += timeDeltas[i]!;
    if (apps.get(id)) time.app += timeDeltas[i]!;
  });
  return time.app / time.all;
}

/** Finds the file that a built function comes from. */
function readSources() {
  const maps = new Map<string, SourceMap>();
  return ({ url, lineNumber, columnNumber }: { url: string; lineNumber: number; columnNumber: number }) => {
    if (!url.startsWith("http")) return "";
    const { pathname } = new URL(url);
    let map = maps.get(pathname);
    if (!map) {
      const text = readFileSync(`${root}/dist${pathname}.map`, "utf8");
      maps.set(pathname, (map = new SourceMap(JSON.parse(text) as SourceMapPayload)));
    }
    const entry = map.findEntry(lineNumber, columnNumber);
    return "originalSource" in entry ? entry.originalSource : "";
  };
}
