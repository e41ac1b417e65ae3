import { existsSync, readdirSync, readFileSync } from "node:fs";
import type { Plugin, Rolldown } from "vite";
import { root } from "../set-up.mjs";
import { carried, mapData } from "./by-hand.ts";

type Package = {
  readonly name: string;
  readonly version: string;
  readonly license?: string;
  readonly repository?: string | { readonly url: string };
};

const read = (file: string) => readFileSync(file, "utf8").trim();

function standardText(licence = "") {
  const file = `${root}/scripts/licences/texts/${licence}.txt`;
  return existsSync(file) ? read(file) : undefined;
}

function licenceOf(folder: string, { name, license, repository }: Package) {
  const file = readdirSync(folder).find((entry) => /^licen[cs]e/i.test(entry));
  if (file) return read(`${folder}/${file}`);
  const text = standardText(license);
  if (!text) throw new Error(`The licence of ${name} isn't known: ${license}`);
  const address = typeof repository === "object" ? repository.url : repository;
  return `Copyright (c) the authors of ${name}, ${address}\n\n${text}`;
}

/** Of a model of our own: who made it, from what, under what licence. */
function licenceBeside(model: string) {
  const file = `${root}/${model.replace(/\.\w+$/, ".LICENSE.md")}`;
  if (!existsSync(file)) throw new Error(`${model} ships, and nothing beside it says who made it: ${file}`);
  return read(file);
}

/** Those with the same text share it. */
function ofPackages(folders: ReadonlySet<string>) {
  const names = new Map<string, string[]>();
  const add = (text: string, name: string) => names.set(text, [...(names.get(text) ?? []), name]);
  for (const folder of [...folders].sort()) {
    const about = JSON.parse(read(`${folder}/package.json`)) as Package;
    const { note, licences } = carried[about.name] ?? { licences: [] };
    const title = `${about.name} ${about.version}`;
    add(licenceOf(folder, about), note ? `${title}. ${note}` : title);
    for (const licence of licences) add(standardText(licence)!, `Inside ${title}`);
  }
  return Array.from(names, ([text, users]) => `${users.join("\n")}\n\n${text}`);
}

/** Writes `licences.txt` beside `index.html`, out of what the build has really taken. */
export function shippedLicences() {
  const packages = new Set<string>();
  const models = new Set<string>();
  const take = (bundle: Rolldown.OutputBundle) => {
    for (const piece of Object.values(bundle)) {
      for (const file of piece.type === "chunk" ? piece.moduleIds : piece.originalFileNames) {
        const folder = /^.*node_modules\/(?:@[^/]+\/)?[^/?]+/.exec(file)?.[0];
        if (folder) packages.add(folder.startsWith("/") ? folder : `${root}${folder}`);
        else if (/\.(onnx|bin)$/.test(file)) models.add(file);
      }
    }
  };
  const worker = (): Plugin => ({ name: "licences-of-worker", generateBundle: (_, bundle) => take(bundle) });
  const app: Plugin = {
    name: "shipped-licences",
    apply: "build",
    // Workers are built before the page that starts them.
    generateBundle(_, bundle) {
      take(bundle);
      const files = readdirSync(`${root}/assets`, { recursive: true, encoding: "utf8" });
      const ofAssets = files
        .filter((file) => file.endsWith("LICENSE.md"))
        .map((file) => read(`${root}/assets/${file}`));
      const parts = [mapData, ...ofAssets, ...[...models].sort().map(licenceBeside), ...ofPackages(packages)];
      const source = [
        "Kestrova ships with these works of others, and with networks that have learnt from them.",
        ...parts,
      ];
      this.emitFile({ type: "asset", fileName: "licences.txt", source: source.join(`\n\n${"=".repeat(80)}\n\n`) });
    },
  };
  return { app, worker };
}
