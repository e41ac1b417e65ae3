import { imageSaverChannel, type ImageToSave } from "../browser/image-saver-channel.ts";
import type { MethodChannels } from "../channels.ts";
import type { LibraryPhoto, PhotoLibrary } from "../phone/photo-library.ts";

/** The phone's own photos: what apps have saved, and what the desk has put there. */
export class SimulatedPhotoLibrary implements PhotoLibrary {
  /** The newest last. */
  readonly photos: LibraryPhoto[] = [];
  /** Takes nothing more. */
  isFull = false;

  constructor(
    channels: MethodChannels,
    /** The desk's own files are chosen from. */
    private readonly desk: PhotoLibrary,
  ) {
    channels.provide(imageSaverChannel, {
      saveImageToGallery: ({ imageBytes, fileName, mimeType }: ImageToSave) => {
        if (!this.isFull) this.photos.push({ name: fileName, image: new Blob([imageBytes], { type: mimeType }) });
        return { success: !this.isFull };
      },
    });
  }

  get isReadyToPick() {
    return this.desk.isReadyToPick;
  }

  pick = () => this.desk.pick();
  newest = async () => this.photos.at(-1);
}
