// Everything that must hold before a change lands. `npm test -- check`, `unit`, `flows` or `android` runs one part.
import { readFileSync, rmSync } from "node:fs";
import { buildPackage } from "./android/build-package.mjs";
import { compileTests } from "./android/test-package.mjs";
import { missingTools } from "./android/tools.mjs";
import { installBrowser, installPackages, root, run } from "./set-up.mjs";

const part = process.argv[2];
const wants = (name) => part === undefined || part === name;
if (part && !["check", "unit", "flows", "android"].includes(part)) {
  console.error(`There is no part "${part}": choose check, unit, flows or android.`);
  process.exit(1);
}
const results = {
  unit: "test-results/unit.json",
  flows: "test-results/flows.json",
  android: "test-results/android.json",
};

installPackages();
installBrowser();
rmSync(`${root}/test-results`, { recursive: true, force: true });

if (wants("check")) {
  run("npx", ["tsc"]);
  run("npx", ["oxlint", "--type-aware", "--deny-warnings"]);
  const cache = ["--cache", "--cache-strategy", "content", "--cache-location", ".cache/prettier"];
  run("npx", ["prettier", "--check", "--log-level", "warn", ...cache, "."]);
  console.log("Types, lint and format are in order.");
}
if (wants("unit")) {
  run("npx", ["vitest", "run", "--reporter=default", "--reporter=json", `--outputFile.json=${results.unit}`]);
}
if (wants("flows")) {
  run("node", ["scripts/size.mjs"]); // builds what the flows then use
  run("npx", ["playwright", "test"], { PLAYWRIGHT_JSON_OUTPUT_FILE: results.flows });
}
const hasAndroidTools = missingTools().length === 0;
if (wants("android") && hasAndroidTools) {
  buildPackage();
  compileTests();
  const reports = ["--reporter=default", "--reporter=json", `--outputFile.json=${results.android}`];
  run("npx", ["vitest", "run", "--project", "android", ...reports], { ANDROID_PACKAGE: "built" });
}

if (part === "check") process.exit();
const read = (name) =>
  wants(name) && (name !== "android" || hasAndroidTools)
    ? JSON.parse(readFileSync(`${root}/${results[name]}`, "utf8"))
    : undefined;
const unit = read("unit");
const android = read("android");
const flows = read("flows")?.stats;
const passed =
  (unit?.numPassedTests ?? 0) + (android?.numPassedTests ?? 0) + (flows?.expected ?? 0) + (flows?.flaky ?? 0);
const failed = (unit?.numFailedTests ?? 0) + (android?.numFailedTests ?? 0) + (flows?.unexpected ?? 0);
console.log(`${passed} passed, ${failed} failed`);
if (wants("android") && !hasAndroidTools) {
  console.log("Left out: the Android package. This machine has no tools for it; `npm run android` brings them.");
}
