import type { ReactNode } from "react";
import { useBloc, useBlocState } from "../../ui/behaviours/use-bloc.ts";
import { StartupLoadingView } from "../way-in/startup-loading-view.tsx";
import { UpdateCheckBloc, type UpdateServices } from "./update-check-bloc.ts";
import type { UpdateOffer, VersionIntro } from "./update-routes.ts";

type UpdateCheckWrapperProps = {
  services: UpdateServices;
  introduce: (intro: VersionIntro) => ReactNode;
  offer: (update: UpdateOffer) => ReactNode;
  children: ReactNode;
};

/** Stands between the consent and the login: what is new, and whether there is something newer. */
export function UpdateCheckWrapper({ services, introduce, offer, children }: UpdateCheckWrapperProps) {
  const bloc = useBloc(() => new UpdateCheckBloc(services));
  const state = useBlocState(bloc);
  switch (state.type) {
    case "checking":
      return <StartupLoadingView />;
    case "showingIntro":
      return introduce({ lines: state.lines, onRead: () => bloc.add({ type: "introRead" }) });
    case "hasUpdate":
      return offer({
        update: state.update,
        onUpdate: bloc.rememberUpdate,
        onSkip: () => bloc.add({ type: "updateSkipped" }),
      });
    case "noUpdate":
      return children;
  }
}
