import type { ShakeActionSetting } from "../configuration/shortcut-config.ts";
import { print } from "../print.ts";
import { appRouteTarget, type AppRouteTarget } from "./app-route-target.ts";

export type RouteParamSpec = { readonly required: boolean; readonly check?: (value: string) => boolean };
export type RouteActionSpec = { readonly params: Readonly<Record<string, RouteParamSpec>> };
export type AppRouteDefinition = {
  /** Segments joined by "/". */
  readonly path: string;
  readonly intentAlias?: string;
  readonly actions?: Readonly<Record<string, RouteActionSpec>>;
  /** Spoken once the user has arrived. */
  readonly label?: string;
  /** The choice of what a shake does that leads here. */
  readonly shakeAction?: ShakeActionSetting;
};
export type RouteValidationResult = { readonly valid: boolean; readonly reason?: string };

const valid: RouteValidationResult = { valid: true };
const invalid = (reason: string): RouteValidationResult => ({ valid: false, reason });

/** The table of everything that can be opened from outside a tab. */
export class AppRouteRegistry {
  private routes = new Map<string, AppRouteDefinition>();
  private paths = new Map<string, string>();

  register(route: AppRouteDefinition) {
    this.routes.set(route.path, route);
    if (route.intentAlias !== undefined) this.paths.set(route.intentAlias, route.path);
    print(() => {
      const alias = route.intentAlias === undefined ? "" : ` (alias: ${route.intentAlias})`;
      return `AppRouteRegistry: 注册路由 ${route.path}${alias}`;
    });
  }

  resolve(intentAlias: string, actionId?: string, params?: AppRouteTarget["params"]): AppRouteTarget | undefined {
    const path = this.paths.get(intentAlias);
    if (path !== undefined) return appRouteTarget(path.split("/"), actionId, params);
    print(() => `AppRouteRegistry: 未找到 intentAlias: ${intentAlias}`);
    return undefined;
  }

  /** Where a shake leads, if anywhere. */
  ofShake(action: ShakeActionSetting): AppRouteTarget | undefined {
    const route = [...this.routes.values()].find(({ shakeAction }) => shakeAction === action);
    return route && appRouteTarget(route.path.split("/"));
  }

  labelOf(segments: readonly string[]) {
    return this.routes.get(segments.join("/"))?.label;
  }

  /** The first rule that the target breaks is the reason. */
  validate({ segments, actionId, params }: AppRouteTarget): RouteValidationResult {
    const path = segments.join("/");
    const route = this.routes.get(path);
    if (!route) return invalid(`路径未注册: ${path}`);
    if (actionId === undefined) return valid;
    const actions = route.actions ?? {};
    if (!Object.hasOwn(actions, actionId)) return invalid(`动作未注册: ${actionId} (路径: ${path})`);
    for (const [name, { required, check }] of Object.entries(actions[actionId]!.params)) {
      const value = Object.hasOwn(params, name) ? params[name] : undefined;
      if (value === undefined) {
        if (required) return invalid(`缺少必填参数: ${name}`);
      } else if (check && !check(value)) {
        return invalid(`参数校验失败: ${name}`);
      }
    }
    return valid;
  }
}
