import { useBloc } from "../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { TabPageProps } from "../../../ui/tabs/tab-page.ts";
import type { CameraService } from "../../camera/camera-service.ts";
import { AskedPicture } from "./asked-picture.tsx";
import { AutoExploreBloc, type AutoExploreServices } from "./auto-explore-bloc.ts";

type AutoExploreScreenProps = TabPageProps & {
  services: AutoExploreServices & { readonly camera: CameraService };
};

/** A question is answered again and again, until a tap ends it. */
export function AutoExploreScreen({ tab, services }: AutoExploreScreenProps) {
  const { pages, announcer, platform } = useUi();
  const bloc = useBloc(() => new AutoExploreBloc(services, { tab, pages, announcer, platform }));
  return (
    <AskedPicture
      bloc={bloc}
      camera={services.camera}
      labelKey={({ type }) => (type === "Exploring" ? "A00248" : "A00027")}
      hintKey={() => "A00183"}
    />
  );
}
