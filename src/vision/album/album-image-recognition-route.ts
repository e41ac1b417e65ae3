import { pageRoute } from "../../core/page-route.ts";

/** Describes one picture that is already there, from the album or from another app. */
export const albumImageRecognitionRoute = pageRoute<{
  imagePath: string;
  /** It is the newest photo, which the user asked for. */
  isLatestPhoto: boolean;
}>("/album-image-recognition");
