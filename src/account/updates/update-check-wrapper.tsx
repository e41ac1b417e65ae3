import type { ReactNode } from "react";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { StartupLoadingView } from "../way-in/startup-loading-view.tsx";
import { UpdateCheckBloc, type UpdateServices } from "./update-check-bloc.ts";

/** Few starts need a page. By the time its state comes, it is there. */
const pages: Partial<typeof import("./version-intro-screen.tsx") & typeof import("./update-screen.tsx")> = {};
const loadPage: UpdateServices["loadPage"] = async (state) => {
  const loading = state === "showingIntro" ? import("./version-intro-screen.tsx") : import("./update-screen.tsx");
  Object.assign(pages, await loading);
};

type UpdateCheckWrapperProps = { services: Omit<UpdateServices, "loadPage">; children: ReactNode };

/** Stands between the consent and the login: what is new, and whether there is something newer. */
export function UpdateCheckWrapper({ services, children }: UpdateCheckWrapperProps) {
  const bloc = useBloc(() => new UpdateCheckBloc({ ...services, loadPage }));
  const state = useBlocState(bloc);
  const { VersionIntroScreen, UpdateScreen } = pages;
  if (state.type === "noUpdate") return children;
  if (state.type === "showingIntro" && VersionIntroScreen) {
    return <VersionIntroScreen lines={state.lines} onRead={() => bloc.add({ type: "introRead" })} />;
  }
  if (state.type === "hasUpdate" && UpdateScreen) {
    const skip = () => bloc.add({ type: "updateSkipped" });
    return <UpdateScreen update={state.update} onUpdate={bloc.rememberUpdate} onSkip={skip} />;
  }
  return <StartupLoadingView />;
}
