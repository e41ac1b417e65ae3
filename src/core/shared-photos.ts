import type { SharedMediaItem } from "../platform/phone/shared-media.ts";
import type { TextKey } from "./language/translations.ts";
import { serviceKey } from "./service-registry.ts";

/** Judges what another app has shared, and prepares photos for their page. */
export interface SharedPhotos {
  /** The key of the sentence that says why it can't be used. */
  refusalOf(item: SharedMediaItem): Promise<TextKey | undefined>;
  /** A small JPEG, which belongs to the asker. Nothing for what can't be opened. */
  copyOf(item: SharedMediaItem): Promise<string | undefined>;
}

export const sharedPhotosKey = serviceKey<SharedPhotos>("SharedPhotos");
export const unreadableShare: TextKey = "A00201";
