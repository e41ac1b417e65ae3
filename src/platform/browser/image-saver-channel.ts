import type { MethodChannels } from "../channels.ts";

export const imageSaverChannel = "kestrova/image_saver";

export type ImageToSave = {
  readonly imageBytes: Uint8Array<ArrayBuffer>;
  readonly fileName: string;
  readonly mimeType: string;
};

/** Long enough for a slow download to begin. */
const lifeOfAddress = 60_000;

/** A browser has no photo library: there a saved picture is a download. Whether it was kept, no page can know. */
export function provideImageSaver(channels: MethodChannels) {
  channels.provide(imageSaverChannel, {
    saveImageToGallery: ({ imageBytes, fileName, mimeType }: ImageToSave) => {
      const address = URL.createObjectURL(new Blob([imageBytes], { type: mimeType }));
      setTimeout(() => URL.revokeObjectURL(address), lifeOfAddress);
      const link = document.createElement("a");
      link.href = address;
      link.download = fileName;
      link.click();
      return { success: true };
    },
  });
}
