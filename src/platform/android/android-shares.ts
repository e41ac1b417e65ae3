import { Listeners } from "../listeners.ts";
import type { SharedMedia, SharedMediaItem } from "../phone/shared-media.ts";
import type { Files } from "../stores/files.ts";
import { fetchHostFile, type HostFile } from "./host-files.ts";
import type { Host } from "./host.ts";

/** Without an address the other app has taken it back. */
type HostItem = Partial<HostFile> & { readonly type: SharedMediaItem["type"] };

/** What other apps share. The host has copied it; the app finds it among its own files. */
export class AndroidShares implements SharedMedia {
  private readonly shares = new Listeners<SharedMediaItem[]>();
  private readonly coming = new Listeners<void>();

  constructor(
    private readonly host: Host,
    private readonly files: Files,
  ) {
    host.listen("host/share_events", (items: HostItem[]) => {
      if (items.length === 0) this.coming.tell();
      else void this.keep(items).then(this.shares.tell, reportError);
    });
  }

  async initial() {
    return this.keep(await this.host.call<HostItem[]>("host/shares", "initial"));
  }

  readonly onComing = this.coming.add;
  readonly onShared = this.shares.add;

  /** The host forgets each share as it hands it over. */
  async reset() {}

  private keep(items: readonly HostItem[]) {
    return Promise.all(
      items.map(async ({ address, name = "", type }) => {
        const ending = /\.\w{1,5}$/.exec(name)?.[0] ?? "";
        const path = `${this.files.temporaryDirectory}/shared/${crypto.randomUUID()}${ending}`;
        try {
          if (address) await this.files.write(path, await fetchHostFile({ address, name }));
        } catch (error) {
          reportError(error);
        }
        return { path, type };
      }),
    );
  }
}
