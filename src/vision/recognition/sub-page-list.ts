import type { RecognitionSubPage } from "../modes/recognition-sub-page.ts";

/** What the recognition tab offers. */
export const subPageList: readonly RecognitionSubPage[] = [
  { type: "imageRecognition", load: () => import("./image/open-image-page.tsx") },
  { type: "document", load: () => import("../reading/open-document-page.ts") },
  { type: "cardScanner", load: () => import("../cards/open-card-page.tsx") },
  { type: "trafficLightDetection", load: () => import("../traffic-lights/page/open-traffic-light-page.tsx") },
  { type: "explore", load: () => import("./explore/open-explore-page.tsx") },
  { type: "autoExplore", load: () => import("./explore/open-auto-explore-page.tsx") },
  { type: "text", load: () => import("../reading/open-text-page.ts") },
];
