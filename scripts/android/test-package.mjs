// The built package on the desk: the host's own classes on a JVM, an Android that is played, and Chromium as its WebView.
import { spawn } from "node:child_process";
import { closeSync, mkdirSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { findChromium, root, run } from "../set-up.mjs";
import { apk, out } from "./build-package.mjs";
import { tools } from "./tools.mjs";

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
  [json, classes, `${out}/classes`, `${out}/declared`, framework].join(":"),
  main,
];

const freePort = () =>
  new Promise((resolve) => {
    const server = createServer().listen(0, () => {
      const { port } = server.address();
      server.close(() => resolve(port));
    });
  });

/** Starts the local cloud service; its log holds the codes of text messages. */
async function startCloud() {
  const port = await freePort();
  const log = `${out}/cloud.txt`;
  const file = openSync(log, "w");
  const server = spawn(process.execPath, ["--import", "tsx", "cloud/server.ts"], {
    cwd: root,
    env: { ...process.env, PORT: String(port) },
    stdio: ["ignore", file, file],
  });
  closeSync(file);
  for (let tries = 0; tries < 300; tries++) {
    const answer = await fetch(`http://localhost:${port}/api/v1/health/check`).catch(() => undefined);
    if (answer?.ok) return { port, log, end: () => server.kill() };
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  server.kill();
  throw new Error(`The local cloud service doesn't start: ${readFileSync(log, "utf8")}`);
}

/** One flow through the whole app, from the first start on, and a walk at its end. Answers its exit code. */
export async function runFlow({ goal, fixes }) {
  const walk = `${classes}/cache/walk.txt`;
  writeFileSync(walk, fixes);
  const cloud = await startCloud();
  try {
    // The cable: what the phone asks of "localhost:4173" reaches this desk's service as it would a proxy.
    const cable = { "http.proxyHost": "127.0.0.1", "http.proxyPort": cloud.port, "http.nonProxyHosts": "" };
    const settings = {
      ...cable,
      log: cloud.log,
      chromium: findChromium(),
      trace: process.env.TRACE ?? false,
      goal,
      walk,
    };
    const flow = spawn("java", hostArguments("AppTest", settings), { stdio: "inherit" });
    return await new Promise((resolve) => flow.on("exit", resolve));
  } finally {
    cloud.end();
  }
}
