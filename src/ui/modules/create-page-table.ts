import type { PageTable } from "../pages/page-stack-view.tsx";
import type { FeatureModules } from "./feature-modules.ts";
import { featurePart } from "./feature-part.tsx";

/** Every page that the features bring, by its route. */
export function createPageTable(modules: FeatureModules): PageTable {
  return Object.fromEntries(
    modules.all.flatMap((module) =>
      (module.routes ?? []).map(({ name }) => [
        name,
        featurePart(modules, module, ({ pages = [] }) => pages.find((page) => page.name === name)?.Page),
      ]),
    ),
  );
}
