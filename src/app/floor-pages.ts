import { floorsModule } from "../navigation/floors/floors-module.ts";
import type { FeatureModules } from "../ui/modules/feature-modules.ts";
import type { RecognitionSubPage } from "../vision/modes/recognition-sub-page.ts";

/** Brings the page of the floors into the recognition tab. */
export function floorPages(modules: FeatureModules): readonly RecognitionSubPage[] {
  const load = async () => {
    const { Tab } = await modules.open(floorsModule);
    return { openSubPage: () => Tab! };
  };
  return [
    { type: "floorDetection", load },
    { type: "visionFloorDetection", load },
  ];
}
