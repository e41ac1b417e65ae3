import type { LibraryPhoto, PhotoLibrary } from "../phone/photo-library.ts";
import type { SystemQuestions } from "../phone/system-questions.ts";
import { fetchHostFile, type HostFile } from "./host-files.ts";
import type { Host } from "./host.ts";

/** The phone's photos, chosen in the system's own page. */
export class AndroidPhotoLibrary implements PhotoLibrary {
  readonly isReadyToPick = true;

  constructor(
    private readonly host: Host,
    private readonly questions: SystemQuestions,
  ) {}

  pick = async () => photoOf(await this.questions.during(this.host.call<HostFile | null>("host/photos", "pick")));
  newest = async () => photoOf(await this.host.call<HostFile | null>("host/photos", "newest"));
}

const photoOf = async (file: HostFile | null): Promise<LibraryPhoto | undefined> =>
  file ? { name: file.name, image: await fetchHostFile(file) } : undefined;
