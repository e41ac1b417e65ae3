import { useBloc } from "../../../ui/behaviours/use-bloc.ts";
import { useUi } from "../../../ui/pages/page-context.ts";
import type { TabPageProps } from "../../../ui/tabs/tab-page.ts";
import type { PhotoServices } from "../photo-services.ts";
import { AskedPicture } from "./asked-picture.tsx";
import { ExploreBloc } from "./explore-bloc.ts";

/** Each tap takes a photo and answers the question that was asked once. */
export function ExploreScreen({ tab, services }: TabPageProps & { services: PhotoServices }) {
  const { pages, announcer, platform } = useUi();
  const bloc = useBloc(() => new ExploreBloc(services, { tab, pages, announcer, platform }));
  return (
    <AskedPicture
      bloc={bloc}
      camera={services.camera}
      labelKey={({ prompt }) => (prompt ? "A00184" : "A00027")}
      hintKey={({ prompt }) => (prompt ? "A00184" : "A00183")}
    />
  );
}
