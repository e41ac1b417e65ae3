import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { root } from "../set-up.mjs";

test("the feature that CONTRIBUTING shows compiles as it stands there", () => {
  const folder = `${root}/.cache/first-feature`;
  rmSync(folder, { recursive: true, force: true });
  const guide = readFileSync(`${root}/CONTRIBUTING.md`, "utf8");
  const blocks = Array.from(guide.matchAll(/^```tsx?\n(.*?)^```/gms), ([, text]) => text!).join("\n");
  const files = blocks
    .split(/^(?=\/\/ src\/)/m)
    .map((text) => ({ text, path: /^\/\/ ([\w./-]+\.tsx?)/.exec(text)![1]! }));
  expect(files.map(({ path }) => path)).toContain("src/clock/clock-page.test.tsx");
  mkdirSync(`${folder}/src/clock`, { recursive: true });
  for (const { path, text } of files) writeFileSync(`${folder}/${path}`, text);
  const settings = {
    extends: "../../tsconfig.json",
    // Its files find the house's as if they stood in it.
    compilerOptions: { rootDirs: ["src", "../../src"] },
    include: ["src", "../../src/**/*.d.ts"],
  };
  writeFileSync(`${folder}/tsconfig.json`, JSON.stringify(settings));
  execFileSync(process.execPath, [`${root}/node_modules/typescript/bin/tsc`, "-p", folder], { stdio: "inherit" });
});
