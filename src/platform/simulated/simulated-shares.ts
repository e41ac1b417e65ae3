/*
 * Plays the part of another app that hands files to this one, in two ways. A share while the app
 * runs is copied to fresh paths and told to the listeners. A share that starts the app waits in a
 * folder, where `initial` finds it again at each call until `reset` deletes the folder.
 */
import type { Files } from "../stores/files.ts";
import { Listeners } from "../listeners.ts";
import type { SharedMedia, SharedMediaItem } from "../phone/shared-media.ts";

const typeOf = ({ type }: Blob) => (["image", "video"] as const).find((kind) => type.startsWith(`${kind}/`)) ?? "file";

/** Another app, which shares files with this one. An empty file stands for one that is gone. */
export class SimulatedShares implements SharedMedia {
  private readonly shares = new Listeners<SharedMediaItem[]>();
  /** What starts the app is there again at each start until it has been dealt with. */
  private readonly startFolder: string;

  constructor(private readonly files: Files) {
    this.startFolder = `${files.temporaryDirectory}/starting_share`;
  }

  async share(shared: readonly File[]) {
    this.shares.tell(await Promise.all(shared.map((file) => this.handOver(file, typeOf(file), file.name))));
  }

  async keepForStart(shared: readonly File[]) {
    await this.reset();
    for (const [index, file] of shared.entries()) {
      // The path carries what `initial` needs later: its last two parts are the type and the name.
      // The index keeps two files of the same name apart.
      await this.files.write(`${this.startFolder}/${index}/${typeOf(file)}/${file.name}`, file);
    }
  }

  initial() {
    return Promise.all(
      this.files.list(this.startFolder).map(async (path) => {
        const [type, name] = path.split("/").slice(-2) as [SharedMediaItem["type"], string];
        return this.handOver(await this.files.blob(path), type, name);
      }),
    );
  }

  readonly onShared = this.shares.add;

  reset() {
    return this.files.delete(this.startFolder);
  }

  private async handOver(content: Blob, type: SharedMediaItem["type"], name: string): Promise<SharedMediaItem> {
    const path = `${this.files.temporaryDirectory}/shared/${crypto.randomUUID()}-${name}`;
    // An empty file still gets a path, but nothing is written there.
    if (content.size > 0) await this.files.write(path, content);
    return { path, type };
  }
}
