import type { PhotoLibrary } from "../photo-library.ts";
import type { Files } from "../stores/files.ts";
import type { SystemQuestions } from "../system-questions.ts";

/** The browser's own file chooser. */
export class BrowserPhotoLibrary implements PhotoLibrary {
  constructor(
    private readonly files: Files,
    private readonly questions: SystemQuestions,
  ) {}

  async pick() {
    const photo = await this.questions.during(choosePicture());
    if (!photo) return undefined;
    const name = photo.name.replace(/\.[^.]*$/, "").replaceAll("/", "_") || `album_image_${Date.now()}`;
    const path = `${this.files.temporaryDirectory}/picked/${name}.jpg`;
    await this.files.write(path, photo);
    return path;
  }
}

function choosePicture() {
  const chooser = document.createElement("input");
  chooser.type = "file";
  chooser.accept = "image/*";
  return new Promise<File | undefined>((resolve) => {
    chooser.onchange = () => resolve(chooser.files?.[0]);
    chooser.oncancel = () => resolve(undefined);
    chooser.click();
  });
}
