import { settings } from "../../core/settings.ts";
import type { Files } from "../../platform/stores/files.ts";

const timeLimit = 6000;

/** The QR code of the customer service: the one that came with the app, or the newest that the maker's web host had. */
export class CustomerServiceCode {
  private refreshing: Promise<Blob | undefined> | undefined;
  private readonly path: string;

  constructor(
    private readonly files: Files,
    private readonly fetch: typeof globalThis.fetch,
  ) {
    this.path = `${files.documentsDirectory}/customcontact-work-weixin-qr.png`;
  }

  /** The last one that was fetched. */
  async stored() {
    return this.files.exists(this.path) ? this.files.blob(this.path).catch(() => undefined) : undefined;
  }

  /** Nothing when there is no newer one to be had. */
  refresh() {
    this.refreshing ??= this.download()
      .catch(() => undefined)
      .finally(() => (this.refreshing = undefined));
    return this.refreshing;
  }

  /** It was another service's. */
  forget() {
    this.refreshing = undefined;
    this.files.delete(this.path).catch(reportError);
  }

  private async download() {
    const address = `${settings.webBaseUrl}/kestrova/image/customcontact-work-weixin-qr`;
    const response = await this.fetch(address, { signal: AbortSignal.timeout(timeLimit) });
    if (response.status !== 200) return undefined;
    const picture = await response.blob();
    // The login page of a hotel's network comes with a 200, too.
    (await createImageBitmap(picture)).close();
    await this.files.write(this.path, picture);
    return picture;
  }
}
