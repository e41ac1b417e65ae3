import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { root } from "../set-up.mjs";

test.each(["README.md", "CONTRIBUTING.md", "docs/ways.md", "docs/why.md"])("each file that %s names exists", (page) => {
  const named = readFileSync(`${root}/${page}`, "utf8").matchAll(
    /(?:`|npx tsx )((?:src|scripts|cloud|e2e|docs|android)\/[\w./-]+)|\]\(([\w./-]+)\)/g,
  );
  const files = Array.from(named, ([, path, link]) => path ?? link!);
  expect(files.length).toBeGreaterThan(0);
  expect(files.filter((file) => !existsSync(`${root}/${file}`))).toEqual([]);
});
