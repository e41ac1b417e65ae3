// Installs what a fresh machine lacks. Plain JavaScript: it runs before anything is installed.
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { existsSync, statSync } from "node:fs";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

const [major, minor] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Kestrova needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

/** Runs a program in the repository and shows what it prints. Ends the script when it fails. */
export function run(command, args, environment = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: "inherit",
    env: { ...process.env, ...environment },
    shell: process.platform === "win32",
  });
  if (error || status !== 0) {
    if (error) console.error(`${command} can't be run: ${error.message}`);
    process.exit(status || 1);
  }
}

/** Runs a server until somebody ends this script, and ends it then. */
export function serve(command, args) {
  const server = spawn(command, args, { cwd: root, stdio: "inherit" });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => server.kill(signal));
  server.on("exit", (code) => process.exit(code ?? 0));
}

export function installPackages() {
  const installed = `${root}/node_modules/.package-lock.json`;
  const isFresh = existsSync(installed) && statSync(installed).mtimeMs >= statSync(`${root}/package-lock.json`).mtimeMs;
  if (isFresh) return;
  console.log("Installing packages …");
  const command = ["ci", "--no-audit", "--no-fund", "--loglevel=error"];
  // What npm remembers is quicker than the network, but may be too old to know a package's newest version.
  const fromMemory = spawnSync("npm", [...command, "--prefer-offline"], {
    cwd: root,
    shell: process.platform === "win32",
  });
  if (fromMemory.status !== 0) run("npm", command);
}

/** It draws no windows around its pages: the tests take a tenth less work in it. */
const leanBrowser = "chromium-headless-shell";

/** A Chromium of any make: `CHROMIUM`, or the first one on the PATH. One with windows can put a page behind another. */
export function findChromium({ hasWindows = false } = {}) {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
  if (!hasWindows) names.unshift(leanBrowser);
  return names.map((name) => firstLine("which", [name])).find((path) => path !== "");
}

function firstLine(command, args) {
  try {
    return execFileSync(command, args, { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).split("\n")[0];
  } catch {
    return "";
  }
}

/** The tests look at real pages: they need a browser, and a font for the app's texts. */
export function installBrowser() {
  const missing = [];
  if (!findChromium({ hasWindows: true })) missing.push("chromium");
  if (!firstLine("fc-list", [":lang=zh"])) missing.push("fontconfig", "fonts-noto-cjk");
  const canInstall = process.getuid?.() === 0 && firstLine("which", ["apt-get"]) !== "";
  const install = (...names) => ["apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...names]];
  const quiet = { DEBIAN_FRONTEND: "noninteractive" };
  if (missing.length > 0) {
    if (!canInstall) {
      console.error(
        `The tests need ${missing.join(" and ")}. On Debian or Ubuntu: sudo apt-get install ${missing.join(" ")}\n` +
          "Elsewhere install Chromium or Chrome and a Chinese font; CHROMIUM=/path/to/it names a browser that is not on the PATH.",
      );
      process.exit(1);
    }
    console.log(`Installing ${missing.join(", ")} …`);
    run("apt-get", ["update", "-qq"], quiet);
    run(...install(...missing), quiet);
  }
  // Not every system has it, and the tests don't depend on it.
  const isLean = process.env.CHROMIUM || firstLine("which", [leanBrowser]) !== "";
  if (canInstall && !isLean && firstLine("apt-cache", ["show", leanBrowser]) !== "")
    spawnSync(...install(leanBrowser), { stdio: "ignore", env: { ...process.env, ...quiet } });
}
