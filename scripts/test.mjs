// Everything that must hold before a change lands. `npm test -- unit` or `npm test -- flows` runs one part.
import { readFileSync, rmSync } from "node:fs";
import { installBrowser, installPackages, root, run } from "./set-up.mjs";

const part = process.argv[2];
const wants = (name) => part === undefined || part === name;
const results = { unit: "test-results/unit.json", flows: "test-results/flows.json" };

installPackages();
installBrowser();
rmSync(`${root}/test-results`, { recursive: true, force: true });

if (wants("check")) {
  run("npx", ["tsc"]);
  run("npx", ["oxlint", "--type-aware", "--deny-warnings"]);
  run("npx", ["prettier", "--check", "--log-level", "warn", "."]);
}
if (wants("unit")) {
  run("npx", ["vitest", "run", "--reporter=default", "--reporter=json", `--outputFile.json=${results.unit}`]);
}
if (wants("flows")) {
  run("node", ["scripts/size.mjs"]); // builds what the flows then use
  run("npx", ["playwright", "test"], { PLAYWRIGHT_JSON_OUTPUT_FILE: results.flows });
}

const read = (name) => (wants(name) ? JSON.parse(readFileSync(`${root}/${results[name]}`, "utf8")) : undefined);
const unit = read("unit");
const flows = read("flows")?.stats;
const passed = (unit?.numPassedTests ?? 0) + (flows?.expected ?? 0) + (flows?.flaky ?? 0);
const failed = (unit?.numFailedTests ?? 0) + (flows?.unexpected ?? 0);
console.log(`${passed} passed, ${failed} failed`);
