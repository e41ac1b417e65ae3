import { printed } from "../printed-form.ts";

/** Where somebody outside a tab wants to go. The first segment names the tab. */
export type AppRouteTarget = {
  readonly segments: readonly string[];
  readonly actionId?: string | undefined;
  readonly params: Readonly<Record<string, string>>;
};

export function appRouteTarget(
  segments: readonly string[],
  actionId?: string,
  params: AppRouteTarget["params"] = {},
): AppRouteTarget {
  return { segments, actionId, params };
}

/** What is left for the tab's page to find. */
export const subRouteOf = (target: AppRouteTarget): AppRouteTarget => ({
  ...target,
  segments: target.segments.slice(1),
});

export const printAppRouteTarget = ({ segments, actionId, params }: AppRouteTarget) =>
  `AppRouteTarget(segments: ${printed(segments)}, actionId: ${printed(actionId)}, params: ${printed(params)})`;
