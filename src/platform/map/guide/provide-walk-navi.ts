import type { NativeMethods } from "../../channels.ts";
import type { NativeViews } from "../../native-views.ts";
import { walkNaviChannel, walkNaviMethods, type WalkNaviParameters, walkNaviView } from "./walk-navi-channel.ts";
import type { WalkNaviView, WalkNaviSurroundings } from "./walk-navi-view.ts";

/** Offers the map SDK's view that leads walks. It loads when one is shown, and what it is told before that waits for it. */
export const provideWalkNavi = (views: NativeViews, surroundings: WalkNaviSurroundings) =>
  views.provide(walkNaviView, (id, parameters: WalkNaviParameters, element) => {
    let view: WalkNaviView | undefined;
    let isRemoved = false;
    const load = async () => {
      const { WalkNaviView } = await import("./walk-navi-view.ts");
      if (!isRemoved) view = new WalkNaviView(id, parameters, element, surroundings);
    };
    const loading = load();
    loading.catch(reportError);
    const methods = walkNaviMethods.map((name) => {
      const answer = async (args: never) => {
        await loading;
        return isRemoved ? undefined : view?.answer(name, args);
      };
      return [name, answer] as const;
    });
    const endCalls = surroundings.channels.provide(walkNaviChannel(id), Object.fromEntries(methods) as NativeMethods);
    return () => {
      isRemoved = true;
      endCalls();
      view?.close();
    };
  });
