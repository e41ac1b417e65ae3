import type { Files } from "../stores/files.ts";
import { Listeners } from "../listeners.ts";
import type { SharedMedia, SharedMediaItem } from "../shared-media.ts";

/** Another app, from which pictures are shared into this one. */
export class SimulatedShares implements SharedMedia {
  private shares = new Listeners<SharedMediaItem[]>();

  constructor(private readonly files: Files) {}

  async shareImage(image: Blob) {
    const path = `${this.files.temporaryDirectory}/shared/${crypto.randomUUID()}.jpg`;
    await this.files.write(path, image);
    this.shares.tell([{ path, type: "image" }]);
  }

  async initial() {
    return [];
  }

  onShared(listener: (items: SharedMediaItem[]) => void) {
    return this.shares.add(listener);
  }

  async reset() {}
}
