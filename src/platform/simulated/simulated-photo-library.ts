import { imageSaverChannel, type ImageToSave } from "../browser/image-saver-channel.ts";
import type { MethodChannels } from "../channels.ts";

/** The pictures that apps have saved on the phone. */
export class SimulatedPhotoLibrary {
  /** The newest last. */
  readonly photos: { readonly name: string; readonly image: Blob }[] = [];
  /** Takes nothing more. */
  isFull = false;

  constructor(channels: MethodChannels) {
    channels.provide(imageSaverChannel, {
      saveImageToGallery: ({ imageBytes, fileName, mimeType }: ImageToSave) => {
        if (!this.isFull) this.photos.push({ name: fileName, image: new Blob([imageBytes], { type: mimeType }) });
        return { success: !this.isFull };
      },
    });
  }
}
