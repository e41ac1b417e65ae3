import type { FeatureSurroundings } from "../../ui/modules/feature-module.ts";
import type { TabPageComponent } from "../../ui/tabs/tab-page.ts";
import type { RecognitionType } from "./recognition-type.ts";

/** Makes the page with all that it works with. It locks the tab as the page of a tab does. */
export type OpenSubPage = (surroundings: FeatureSurroundings) => TabPageComponent | Promise<TabPageComponent>;

/** A page of the recognition tab, which is loaded when it is first wanted. */
export type RecognitionSubPage = {
  readonly type: RecognitionType;
  readonly load: () => Promise<{ readonly openSubPage: OpenSubPage }>;
};
