import { PlatformError } from "../../channels.ts";

/** The ways in which the map SDK lets its callers down. */
export type MapFault = "null" | "error" | "silence" | "failedRoute";

/** What the next calls answer instead of the truth. */
export class MapFaults {
  private readonly next = new Map<string, MapFault[]>();

  /** For so many calls of a method; "*" stands for all methods. */
  set(method: string, fault: MapFault, times = 1) {
    this.next.set(method, [...(this.next.get(method) ?? []), ...Array.from({ length: times }, () => fault)]);
  }

  clear() {
    this.next.clear();
  }

  /** Answers like the SDK, unless a fault is due. */
  async answer(method: string, work: () => unknown): Promise<unknown> {
    const fault = this.next.get(method)?.shift() ?? this.next.get("*")?.shift();
    if (!fault) return work();
    if (fault === "null") return null;
    if (fault === "silence") return new Promise(() => {});
    const isRoute = fault === "failedRoute";
    const [code, message] = isRoute ? ["ROUTE_SEARCH_FAILED", "路线规划失败"] : ["MAP_SDK_ERROR", "地图服务异常"];
    throw new PlatformError(code!, message!, { errorCode: isRoute ? 3003 : 1900 });
  }
}
