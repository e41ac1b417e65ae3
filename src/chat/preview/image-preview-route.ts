import { pageRoute } from "../../core/page-route.ts";

export type ImagePreviewArgs = {
  readonly imagePath?: string;
  readonly imageUrl?: string;
  /** Shows the address, not the file. */
  readonly isUrl: boolean;
};

/** A picture of the conversation on the whole screen. */
export const imagePreviewRoute = pageRoute<ImagePreviewArgs>("/image-preview");
