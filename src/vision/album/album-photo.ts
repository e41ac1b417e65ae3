import { print } from "../../core/print.ts";
import { printed } from "../../core/printed-form.ts";
import type { Files } from "../../platform/stores/files.ts";
import { patienceWithLargePhotos, type ImageWork } from "../images/image-work.ts";

/** As many as phones' cameras have. More can't be told apart, and would fill the phone. */
const mostPixels = 12_000_000;
const quality = 95;

/** Somebody's picture as an upright JPEG, whatever it was before. The file itself stays theirs. */
export class AlbumPhoto {
  /** Nothing when it can't be opened. */
  readonly picture: Promise<Blob | undefined>;

  constructor(
    private readonly files: Files,
    images: ImageWork,
    path: string,
  ) {
    this.picture = files
      .blob(path)
      .then((file) => images.toJpeg(file, { mostPixels }, quality, patienceWithLargePhotos))
      .catch((error: unknown) => {
        print(() => `AlbumImageRecognitionScreen: ${printed(error)}`);
        return undefined;
      });
  }

  /** A file for whoever takes it over. */
  async copy() {
    const picture = await this.picture;
    if (!picture) return undefined;
    const path = `${this.files.temporaryDirectory}/album_image_${Date.now()}.jpg`;
    await this.files.write(path, picture);
    return path;
  }
}
