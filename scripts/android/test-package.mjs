// The built package on the desk: the host's own classes on a JVM, an Android that is played, and Chromium as its WebView.
import { spawn } from "node:child_process";
import { closeSync, mkdirSync, mkdtempSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { findChromium, root, run } from "../set-up.mjs";
import { apk, out } from "./build-package.mjs";
import { sqlite, tools } from "./tools.mjs";

const java = `${tools}/usr/share/java`;
const debian = "/usr/share/java";
const classes = `${out}/test`;
const json = `${debian}/com.android.json.jar`;
const framework = `${classes}/android.jar`;

const sources = (folder) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith(".java"))
    .map((name) => `${folder}/${name}`);

/** The fakes stand before the framework's own classes, whose methods answer nothing. */
export function compileTests() {
  rmSync(classes, { recursive: true, force: true });
  mkdirSync(`${classes}/cache`, { recursive: true });
  const mocking = [`${java}/com.android.tools.build.builder-2.2.2.jar`, `${debian}/guava.jar`];
  const path = [...mocking, `${debian}/asm.jar`, `${debian}/asm-tree.jar`].join(":");
  const folder = `${root}/android/test`;
  run("javac", ["-nowarn", "-cp", path, "-d", classes, `${folder}/make/Mockable.java`]);
  run("java", ["-cp", `${classes}:${path}`, "Mockable", `${java}/com.android.android-23.jar`, framework]);
  const known = [json, `${out}/declared`, `${out}/classes`, framework].join(":");
  run("javac", [
    "-nowarn",
    "-Xlint:-options",
    "-cp",
    known,
    "-d",
    classes,
    ...sources(`${folder}/fake`),
    ...sources(`${folder}/run`),
  ]);
}

export const hostArguments = (main, settings) => [
  ...Object.entries({ apk, cache: `${classes}/cache`, ...settings }).map(([name, value]) => `-D${name}=${value}`),
  "-cp",
  [json, sqlite, classes, `${out}/classes`, `${out}/declared`, framework].join(":"),
  main,
];

/** Starts the local cloud service; its log holds its port and the codes of text messages. */
async function startCloud(log) {
  const file = openSync(log, "w");
  const server = spawn(process.execPath, ["--import", "tsx", "cloud/server.ts"], {
    cwd: root,
    env: { ...process.env, PORT: "0" },
    stdio: ["ignore", file, file],
  });
  closeSync(file);
  for (let tries = 0; tries < 600; tries++) {
    const [, port] = /^http:\/\/localhost:(\d+)\/$/m.exec(readFileSync(log, "utf8")) ?? [];
    if (port) return { port, end: () => server.kill() };
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  server.kill();
  throw new Error(`The local cloud service doesn't start: ${readFileSync(log, "utf8")}`);
}

/**
 * Runs one of the programs in `android/test/run/`: the whole app on a phone of its own, with its own service, and somebody who
 * walks to a goal. Answers its exit code.
 */
export async function runApp(program, { fixes, ...settings }, hear = (line) => console.log(line)) {
  const folder = mkdtempSync(`${classes}/cache/run-`);
  const [log, walk] = [`${folder}/cloud.txt`, `${folder}/walk.txt`];
  writeFileSync(walk, fixes);
  const cloud = await startCloud(log);
  try {
    const chromium = findChromium({ hasWindows: true });
    const own = { log, walk, cache: folder, chromium, trace: process.env.TRACE ?? false };
    // The cable: what the phone asks of "localhost:4173" reaches this desk's service as it would a proxy.
    const cable = { "http.proxyHost": "127.0.0.1", "http.proxyPort": cloud.port, "http.nonProxyHosts": "" };
    const app = spawn("java", hostArguments(program, { ...own, ...cable, ...settings }), {
      stdio: ["pipe", "pipe", "inherit"],
    });
    createInterface(app.stdout).on("line", hear);
    return await new Promise((resolve) => app.on("close", resolve));
  } finally {
    cloud.end();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
