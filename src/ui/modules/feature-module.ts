import type { ComponentType } from "react";
import type { PageRoute } from "../../core/page-route.ts";
import type { AppRouteDefinition } from "../../core/routes/app-route-registry.ts";
import type { GetService, ServiceRegistry } from "../../core/service-registry.ts";
import type { Platform } from "../../platform/platform.ts";
import type { PageProps } from "../pages/page-context.ts";
import type { TabPageComponent } from "../tabs/tab-page.ts";

/** What a feature opens with. */
export type FeatureSurroundings = {
  readonly registry: ServiceRegistry;
  readonly get: GetService;
  readonly platform: Platform;
};

export type FeaturePage = { readonly name: string; readonly Page: ComponentType<PageProps<never, unknown>> };

/** The large part of a feature, as it stands once it is used. */
export type FeatureParts = {
  readonly pages?: readonly FeaturePage[];
  /** The page of its tab. */
  readonly Tab?: TabPageComponent;
};

/**
 * The small part of a feature, which is always there. The large part loads when one of its pages, its tab or its agents is
 * first wanted, or when the first screen has been standing for a while.
 */
export type FeatureModule = {
  readonly name: string;
  readonly routes?: readonly Pick<PageRoute, "name">[];
  /** What links, launcher, voice, shortcuts and buttons can lead to. */
  readonly destinations?: readonly AppRouteDefinition[];
  readonly tab?: string;
  /** The ids of the agents that it brings. */
  readonly agents?: readonly string[];
  /** A preference: while something lies under it, the feature opens with the app, for it has something to do. */
  readonly wakeKey?: string;
  readonly load: () => Promise<FeatureScripts>;
};

export type FeatureScripts = {
  readonly open: (surroundings: FeatureSurroundings) => FeatureParts | Promise<FeatureParts>;
  /** Fetches what the feature itself loads later. */
  readonly loadAhead?: () => Promise<void>;
};

/** Ties a page to its route: it takes the route's arguments and closes with its result. */
export function featurePage<Args, Result>(
  route: PageRoute<Args, Result>,
  Page: ComponentType<PageProps<Args, Result>>,
): FeaturePage {
  return { name: route.name, Page: Page as FeaturePage["Page"] };
}
