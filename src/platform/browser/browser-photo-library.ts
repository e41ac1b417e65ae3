import type { PhotoLibrary } from "../phone/photo-library.ts";
import type { SystemQuestions } from "../phone/system-questions.ts";

/** The browser's own file chooser. */
export class BrowserPhotoLibrary implements PhotoLibrary {
  constructor(private readonly questions: SystemQuestions) {}

  get isReadyToPick() {
    return navigator.userActivation.isActive;
  }

  async pick() {
    // Else it would neither open nor say so.
    if (!this.isReadyToPick) throw new Error("A browser chooses files only just after a touch");
    const photo = await this.questions.during(choosePicture());
    return photo && { name: photo.name, image: photo };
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
